import { expect, test } from 'vitest'
import { appConfig } from '@/core/platform/environment'
import { allowedTarget } from './external-redirect'

const config = { ...appConfig, redirectHosts: 'known.example also.example' }

test.each([
  ['/documents?tag=a', true],
  ['com-quillory://pdf/documents', true],
  ['https://known.example/a', true],
  ['http://known.example/a', false],
  ['https://known.example.evil.example/a', false],
  ['//evil.example', false],
  ['javascript:alert(1)', false],
  ['', false],
])('a link may lead on to %s: %s', (address, isAllowed) => {
  expect(allowedTarget(address, config) !== undefined).toBe(isAllowed)
})

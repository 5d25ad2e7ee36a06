import { expect, it } from 'vitest'
import { utf8ToBase64 } from '@/core/values/base64'
import { parseViewSettings } from './view-settings-parameter'

it.each([
  [{ pageLayout: 'cover', pageFit: 'width', pageLayoutGridColumns: 3, continuousMode: false, horizontalLayout: true }],
  [{ pageLayoutGridColumns: 'auto' }],
])('takes the settings of a link: %o', (settings) => {
  expect(parseViewSettings(utf8ToBase64(JSON.stringify(settings)))).toEqual(settings)
})

it.each([
  [
    'other fields and values',
    JSON.stringify({ documentId: 'x', pageLayout: 'toString', pageFit: 7, continuousMode: 1 }),
  ],
  ['too many columns', JSON.stringify({ pageLayoutGridColumns: 2000 })],
  ['no settings at all', 'null'],
  ['what is no JSON', '{"pageFit":'],
])('leaves out %s', (_, text) => {
  expect(parseViewSettings(utf8ToBase64(text))).toEqual({})
})

it('survives what is no base64', () => {
  expect(parseViewSettings('%%%')).toEqual({})
})

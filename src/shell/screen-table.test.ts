import { expect, test } from 'vitest'
import { matchPathParams } from '@/core/navigation/routes'
import { newId } from '@/core/values/ids'
import { SCREENS } from '@/screens'
import { findScreen } from './screen-table'

const NOT_FOUND = '/'

test.each([
  ['/', '/', true],
  [`/documents/${newId()}`, '/documents/:documentId([0-9a-zA-Z-]{32,36})', true],
  ['/showcase/buttons', '/showcase', false],
  ['/documents/newer', NOT_FOUND, true],
  ['/documents/__proto__', NOT_FOUND, true],
  ['/nowhere', NOT_FOUND, true],
])('%s leads to %s', (pathname, route, isForAll) => {
  const row = findScreen(SCREENS, { pathname })
  expect(row?.route).toBe(route)
  expect(row?.audience === 'everyone').toBe(isForAll)
  expect(row?.isPrefix ?? false).toBe(
    pathname !== '/' && !pathname.endsWith((row && matchPathParams({ pathname }, row.route).documentId) ?? '-'),
  )
})

import { expect, test } from 'vitest'
import { measureEntries } from './stored-sizes'

test('lists the largest part first, and no secrets at any depth', () => {
  const entries = measureEntries({
    authToken: 'abc',
    few: [1],
    many: { name: 'ü'.repeat(200), session: { accessToken: 'abc' } },
    none: undefined,
  })
  expect(entries.map(({ key }) => key)).toEqual(['many', 'none', 'authToken', 'few'])
  expect(entries[0]?.size).toBeGreaterThan(400)
  expect(JSON.stringify(entries)).not.toContain('abc')
  expect(measureEntries('text')).toEqual([])
})

import { expect, test } from 'vitest'
import { fillPathTemplate, matchesCondition, resolveEntry } from './manifests'

const payload = { state: ' Draft ', bookId: 'a b' }

test.each<[string, string, readonly string[], boolean]>([
  ['state', 'Exists', [], true],
  ['other', 'Exists', [], false],
  ['other', 'DoesNotExist', [], true],
  ['state', 'In', ['final', 'DRAFT '], true],
  ['other', 'In', ['draft'], false],
  ['state', 'NotIn', ['draft'], false],
  ['other', 'NotIn', ['draft'], true],
  ['toString', 'Exists', [], false],
  ['state', 'Later', [], false],
])('a condition on "%s" that says %s %j: %s', (key, operator, values, holds) => {
  expect(matchesCondition(payload, { key, operator, values })).toBe(holds)
})

test('the first condition that fails decides whether an entry goes or says why it is off', () => {
  const action = { type: 'send', scope: 'book', behaviour: { type: 'form', path: '/' } } as const
  const entry = { component: { type: 'static', label: 'Send', actionType: 'send' }, payload } as const
  const manifest = { type: 'box', actions: [action] }
  const hidden = { key: 'other', operator: 'Exists' }
  const off = { ...hidden, displayReason: 'Not yet' }
  expect(resolveEntry({ ...entry, manifest })).toMatchObject({ action, integrationType: 'box' })
  expect(resolveEntry({ ...entry, manifest, when: [off, hidden] })).toMatchObject({ whyNot: 'Not yet' })
  expect(resolveEntry({ ...entry, manifest, when: [hidden, off] })).toBeNull()
})

test('paths take values for their names, and nothing for unknown ones', () => {
  expect(fillPathTemplate('/x/{bookId}/{missing}', payload)).toBe('/x/a%20b/')
})

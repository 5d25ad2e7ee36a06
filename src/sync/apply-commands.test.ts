import { beforeEach, describe, expect, it, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { getState } from '@/core/store/access'
import { createLegacyRootState } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { setWholeState } from '@/core/store/store'
import { makePageKey } from '@/core/values/document-keys'
import { getPageAnnotationMap, setChangeset, setPageAnnotations } from '@/documents/annotations/collection'
import { getPageHash, setPageHash } from '@/documents/annotations/document-state'
import { getPageSelection, setPageSelection } from '@/documents/annotations/selection'
import { applyPageCommands, applyPagesCommands, canvasAnnotationsCommands } from './apply-commands'

const documentKey = { documentId: 'doc' }
const page = makePageKey({ pageId: 'page', documentKey })
const otherPage = makePageKey({ pageId: 'other', documentKey })
const make = (id: string, fields: Partial<AnnotationRecord> = {}) =>
  normalizeAnnotation({ id, type: 'line', revision: 4, localRevision: 2, ...fields })
const stored = make('a', { subject: 'here' })
const start = setPageHash(setPageAnnotations(createLegacyRootState(), page, { a: stored }), page, 'hash')

type Changes = Partial<Parameters<typeof applyPageCommands>[2]>
const apply = (changes: Changes, isOwn = false, state: RootState = start) =>
  applyPageCommands(state, page, { add: [], update: [], del: [], ...changes }, isOwn)
const subjectOf = (state: RootState, id = 'a') => getPageAnnotationMap(state, page)?.[id]?.subject

test.each<[string, Changes, string | undefined]>([
  ['the same revision again', { update: [make('a', { subject: 'there' })] }, 'here'],
  ['a newer revision', { update: [make('a', { subject: 'there', revision: 5 })] }, 'there'],
  ['a newer edit of the same revision', { update: [make('a', { subject: 'there', localRevision: 3 })] }, 'there'],
  ['a late answer with an older revision', { add: [make('a', { subject: 'there', revision: 3 })] }, 'here'],
  ['a deletion', { del: [stored] }, undefined],
])('%s', (_, changes, expected) => {
  const state = apply(changes)
  expect([subjectOf(state), getPageHash(state, page)]).toEqual([expected, 'invalid'])
})

test('a markup that was hidden for a while comes back', () => {
  const state = apply({ add: [make('b')] }, false, apply({ del: [make('b')] }))
  expect(Object.keys(getPageAnnotationMap(state, page) ?? {})).toEqual(['a', 'b'])
})

describe('the selection', () => {
  const both = { a: stored, b: make('b') }
  const selected = setPageSelection(setPageAnnotations(start, page, both), page, ['a'])
  const editing = setChangeset(selected, page, { fill: { fill: 'red' } })

  it('loses what is deleted, and with it the edition', () => {
    const state = apply({ del: [stored] }, true, editing)
    expect([getPageSelection(state, page), state.canvasAnnotationsChangesets]).toEqual([[], { doc: null }])
    const other = apply({ del: [both.b] }, true, editing)
    expect(getPageSelection(other, page)).toEqual(['a'])
    expect(other.canvasAnnotationsChangesets).toBe(editing.canvasAnnotationsChangesets)
  })

  it.each([
    ['follow', ['a', 'new'], undefined],
    [true, ['new'], undefined],
    [false, ['a'], undefined],
  ] as const)('with "%s" becomes %s', (withSelect, onPage, onOther) => {
    const changes = (id: string) => ({ add: [make(id)], update: [], del: [] })
    const pages = {
      page: { pageKey: page, changes: changes('new'), isPosted: false },
      other: { pageKey: otherPage, changes: changes('elsewhere'), isPosted: false },
    }
    const state = applyPagesCommands(selected, pages, withSelect)
    expect([getPageSelection(state, page), getPageSelection(state, otherPage)]).toEqual([onPage, onOther])
  })
})

describe('commands of a document on this device', () => {
  beforeEach(() => setWholeState(start))

  it('change its page and wait for nobody', () => {
    const annotation = make('b')
    expect(canvasAnnotationsCommands(page, [{ type: 'add', annotation }])).toEqual({
      add: [annotation],
      update: [],
      del: [],
    })
    expect(getPageAnnotationMap(getState(), page)).toEqual({ a: stored, b: annotation })
  })
})

test('thousands of commands are one step', () => {
  const add = Array.from({ length: 6000 }, (_, index) => make(`${index}`))
  const state = apply({ add }, true)
  expect(Object.keys(getPageAnnotationMap(state, page) ?? {})).toHaveLength(6001)
})

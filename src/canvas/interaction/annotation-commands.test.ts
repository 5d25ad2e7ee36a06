import { beforeEach, expect, test, vi } from 'vitest'
import { type AnnotationDraft, normalizeAnnotation } from '@/annotations/records'
import { makePageKey, type PageKey } from '@/core/document-keys'
import { getState } from '@/core/store/access'
import { createLegacyRootState, intents } from '@/core/store/intents'
import { setWholeState } from '@/core/store/store'
import type { RecordChange } from '@/documents/annotations/change-intents'
import { setPageAnnotations } from '@/documents/annotations/collection'
import { getPageSelection } from '@/documents/annotations/selection'
import { applyChangesAndSelect, groupAnnotations } from './annotation-commands'

const page = makePageKey({ pageId: 'page', documentKey: { documentId: 'doc' } })
const markup = (id: string, draft: AnnotationDraft) => normalizeAnnotation({ ...draft, id })

const replace = vi.fn(async (pageKey: PageKey, changes: readonly RecordChange[]) => ({
  pageKey,
  changes: {
    add: changes.flatMap(({ before, after }) => (after && !before ? after : [])),
    update: changes.flatMap(({ before, after }) => (after && before ? after : [])),
    del: changes.flatMap(({ before, after }) => (before && !after ? before : [])),
  },
}))

beforeEach(() => {
  const part = markup('part', { type: 'line' })
  const records = [
    markup('box', { type: 'rectangle', groupId: 'old' }),
    markup('words', { type: 'textHighlight' }),
    markup('stamp', { type: 'stamp', childAnnotations: [part] }),
  ]
  setWholeState(
    setPageAnnotations(createLegacyRootState(), page, Object.fromEntries(records.map((record) => [record.id, record]))),
  )
  replace.mockClear()
  intents.canvasPageAnnotationsReplaceNoSelect = replace
})

test('joins what can be moved together and selects all of it', async () => {
  await groupAnnotations(page, ['box', 'words', 'gone', 'stamp'])
  const changes = replace.mock.calls[0]?.[1] ?? []
  const groupId = changes[0]?.after?.groupId
  expect(groupId).toMatch(/^[\da-f]{32}$/)
  expect(changes.map(({ before, after }) => [before?.id, after?.id, after?.groupId])).toEqual([
    ['box', 'box', groupId],
    ['stamp', undefined, undefined],
    [undefined, 'part', groupId],
  ])
  expect(getPageSelection(getState(), page)).toEqual(['part', 'box', 'words'])
})

test('grouping can leave the selection alone', async () => {
  intents.canvasPageSelectionSet(page, ['words'])
  await groupAnnotations(page, ['box'], { select: false })
  expect(replace).toHaveBeenCalledOnce()
  expect(getPageSelection(getState(), page)).toEqual(['words'])
})

test('does not select what the view keeps from being selected', async () => {
  const locked = markup('locked', { type: 'ink', isLocked: true })
  const open = markup('open', { type: 'ink' })
  await applyChangesAndSelect(page, [{ after: locked }, { after: open }], ['extra'])
  expect(getPageSelection(getState(), page)).toEqual(['open', 'extra'])
})

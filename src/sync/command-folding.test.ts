import { expect, test } from 'vitest'
import { type AnnotationRecord, normalizeAnnotation } from '@/annotations/records'
import { makePageKey } from '@/core/values/document-keys'
import type { MarkupCommand } from '@/documents/annotations/change-intents'
import { foldCommands } from './command-folding'
import type { QueuedCommand } from './command-store'

const pageKey = makePageKey({ pageId: 'page', documentKey: { documentId: 'doc' } })

type Edit = readonly [type: MarkupCommand['type'], fields?: Partial<AnnotationRecord>, revision?: number]

/** Commands on one markup, with the ids 0, 1, 2 … */
const commandsOf = (edits: readonly Edit[]): QueuedCommand[] =>
  edits.map(([type, fields = {}, revision = 3], index) => {
    const annotation = { ...normalizeAnnotation({ id: 'a', type: 'line', ...fields }), revision }
    const changed = type === 'update' ? (Object.keys(fields) as (keyof AnnotationRecord)[]) : undefined
    return { id: `${index}`, userId: 'me', madeAt: index, pageKey, command: { type, annotation, changed } }
  })

test.each<[string, readonly Edit[], object | undefined]>([
  ['a new markup', [['add', {}, 0]], { id: '0', type: 'add', annotation: { revision: 1 } }],
  [
    'one that was changed at once',
    [
      ['add', {}, 0],
      ['update', { subject: 'x' }, 0],
    ],
    { id: '1', type: 'add', annotation: { subject: 'x', revision: 1 } },
  ],
  ['one that is gone again', [['add'], ['update'], ['del']], undefined],
  ['a deletion after changes', [['update'], ['del']], { id: '1', type: 'del', annotation: { revision: 3 } }],
  [
    'changes in two tabs, one of which has seen what others did',
    [
      ['update', { subject: 'x', content: 'new' }, 5],
      ['update', { stroke: '#ff0000', content: 'old' }, 3],
    ],
    { id: '1', type: 'update', annotation: { subject: 'x', stroke: '#ff0000', revision: 6 } },
  ],
])('%s is one command', (_, edits, sent) => {
  const [folded, ...others] = foldCommands(commandsOf(edits))
  expect(others).toEqual([])
  expect(folded?.ids).toHaveLength(edits.length)
  if (sent) expect(folded?.sent).toMatchObject(sent)
  else expect(folded?.sent).toBeUndefined()
})

test('what may have arrived goes again as it was, in front of the rest', () => {
  const commands = commandsOf([['add'], ['update'], ['del']])
  expect(foldCommands(commands, [['0', '1']]).map(({ ids, sent }) => [ids, sent?.type])).toEqual([
    [['0', '1'], 'add'],
    [['2'], 'del'],
  ])
})

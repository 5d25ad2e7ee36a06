import { useEffect, useLayoutEffect, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { isTextType } from '@/annotations/kinds'
import type { PageDimensions } from '@/annotations/page-dimensions'
import { type AnnotationRecord, withoutReference } from '@/annotations/records'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { translationMatrix } from '@/core/geometry/matrices'
import { useLatestRef } from '@/core/hooks/values'
import { getState } from '@/core/store/access'
import { uiSet } from '@/core/store/ui-state'
import { getCurrentUserId } from '@/core/user/current-user'
import type { PageKey } from '@/core/values/document-keys'
import { newId } from '@/core/values/ids'
import { type Changeset, getAnnotation } from '@/documents/annotations/collection'
import { canvasHistoryBookUndo, getDocumentHistory, type HistoryOptions } from '@/documents/annotations/history'
import { getPageSelection } from '@/documents/annotations/selection'
import { canEditAnnotation } from '@/documents/store/role-permissions'
import { getDocumentRole } from '@/documents/worker/open-documents'
import {
  applyEdition,
  canvasAnnotationsChangesetMerge,
  canvasAnnotationsEditionApply,
  canvasAnnotationsEditionCancel,
} from '@/sync/annotation-edition'
import { canvasPageAnnotationsDelete, createAnnotationsWithSelection } from '@/sync/annotation-intents/page-intents'
import { joinWritten, tellWords } from '@/sync/lost-words'
import { TextArea, type TextRecord } from '../renderers/text/text-area'
import { offsetOntoPage } from '../renderers/text/text-on-page'
import { useStream } from '../viewport/pointer-surface/playground'
import type { PageInteraction } from './gestures/page-interaction'
import { endings } from './grippers/text-buttons'
import { growWithLateFonts } from './late-fonts'
import { useUnfinishedWork } from './unfinished-work'

const isText = (annotation: AnnotationRecord): annotation is TextRecord => isTextType(annotation.type)

/** What was typed, and the markup as it was before the first key */
interface Writing {
  readonly before: AnnotationRecord
  readonly words: string
}

/** Writes what was typed into the markup, whatever has become of it meanwhile. */
async function keepWords(
  pageKey: PageKey,
  { before, words }: Writing,
  dimensions: PageDimensions,
  history: HistoryOptions,
): Promise<unknown> {
  const state = getState()
  const stored = getAnnotation(state, pageKey, before.id)
  if (stored && !canEditAnnotation(stored, getCurrentUserId(state), getDocumentRole(pageKey)(state), true)) {
    canvasAnnotationsEditionCancel(pageKey)
    return tellWords('You can no longer change the text in which you were writing', words)
  }
  if (stored) {
    const content = joinWritten(before.content ?? '', words, withoutReference(stored).content ?? '')
    if (content.trim() === '') return canvasPageAnnotationsDelete(pageKey, [stored], history)
    return canvasAnnotationsEditionApply(pageKey, { [pageKey.pageId]: [stored] }, { text: { content } }, history)
  }
  canvasAnnotationsEditionCancel(pageKey)
  if (!words.trim()) return
  // Somebody has deleted the box, but not these words: they get a new one, and the next letters go on there.
  const { selectionStart, selectionEnd } = document.activeElement as Partial<HTMLTextAreaElement>
  const made = await createAnnotationsWithSelection(
    pageKey,
    applyEdition(before, { text: { content: words } }, dimensions),
  )
  flushSync(() => uiSet('canvasEditTextAnnotation', made?.changes.add[0]?.id))
  const area = document.activeElement
  if (area instanceof HTMLTextAreaElement) area.setSelectionRange(selectionStart ?? null, selectionEnd ?? null)
}

/** New lines push a text up from the lower edge, unless it hung over an edge before. */
function editionOntoPage(before: AnnotationRecord, content: string, dimensions: PageDimensions): Changeset {
  const edition = { text: { content } }
  const [stored, written] = [before, applyEdition(before, edition, dimensions)].map(withoutReference)
  if (stored?.type !== 'text' || !isText(stored) || !written || !isText(written)) return edition
  const was = offsetOntoPage(stored, dimensions)
  if (was.x !== 0 || was.y !== 0) return edition
  const { x, y } = offsetOntoPage(written, dimensions)
  return { ...edition, transform: { name: 'translate', matrix: translationMatrix(x, y) } }
}

const isWriting = (id: string) => getState().ui.canvasEditTextAnnotation === id

interface StoredTextProps {
  readonly interaction: PageInteraction
  readonly stored: AnnotationRecord
  readonly text: TextRecord
  readonly viewportIndex: number
  /** The markup goes on as another one. */
  readonly onNewId: (id: string) => void
}

function StoredText({ interaction, stored, text, viewportIndex, onNewId }: StoredTextProps) {
  const { pageId: pageKey, dimensions } = interaction.state
  const before = useLatestRef(stored)
  const writing = useRef<Writing>(null)
  const hasKept = useRef(false)
  const isDone = useRef(false)
  const [step] = useState(newId)
  const { id } = stored

  /** Others see what is written so far, and the writing goes on. */
  const keep = () => {
    const { current } = writing
    if (!current?.words.trim() || isDone.current || !isWriting(id)) return
    writing.current = null
    hasKept.current = true
    const selected = getPageSelection(getState(), pageKey) ?? []
    keepWords(pageKey, current, dimensions, { step }).catch(reportError)
    canvasAnnotationsEditionCancel(pageKey)
    // What came with the file is a markup of the user now. The field that is written in stays the same.
    const own = getPageSelection(getState(), pageKey)?.find((each) => !selected.includes(each))
    if (own && !getAnnotation(getState(), pageKey, id)) {
      onNewId(own)
      uiSet('canvasEditTextAnnotation', own)
    }
  }
  const finish = () => {
    if (isDone.current || !isWriting(id)) return
    isDone.current = true
    // Somebody has deleted the text while its writer thought about the next word.
    const isTaken = hasKept.current && !getAnnotation(getState(), pageKey, id)
    const written =
      writing.current ?? (isTaken ? { before: withoutReference(stored), words: text.content ?? '' } : null)
    const kept = written
      ? keepWords(pageKey, written, dimensions, { step })
      : canvasAnnotationsEditionApply(pageKey, { [pageKey.pageId]: [stored] })
    // Whoever thinks about the last word for a while has all of it kept by then.
    const isWritten = written !== null || hasKept.current
    const grow = () => (isWritten ? growWithLateFonts(pageKey, id, step, dimensions) : undefined)
    kept.then(grow).catch(reportError)
    // Whoever hears of the same press may still ask what was written.
    setTimeout(() => {
      if (isWriting(id)) uiSet('canvasEditTextAnnotation', null)
    })
  }
  /** Also what others have seen already */
  const discard = () => {
    if (isDone.current || !isWriting(id)) return
    isDone.current = true
    uiSet('canvasEditTextAnnotation', null)
    canvasAnnotationsEditionCancel(pageKey)
    const isNewest = getDocumentHistory(getState(), pageKey).undo?.at(-1)?.entryId === step
    if (isNewest && getAnnotation(getState(), pageKey, id)) canvasHistoryBookUndo(pageKey).catch(reportError)
  }
  const latest = useLatestRef(finish)
  const latestDiscard = useLatestRef(discard)
  useLayoutEffect(() => () => latest.current(), [latest])
  useEffect(() => endings.add((isKept) => (isKept ? latest : latestDiscard).current()), [latest, latestDiscard])
  useStream(interaction.surface.start$, finish)
  useUnfinishedWork(() => {
    const { current } = writing
    return current && isWriting(id) && !isDone.current ? { changes: [{ before: current.before, after: text }] } : null
  })
  return (
    <TextArea
      text={text}
      dimensions={dimensions}
      viewportIndex={viewportIndex}
      onChange={(content) => {
        writing.current = { before: withoutReference(writing.current?.before ?? stored), words: content }
        canvasAnnotationsChangesetMerge(pageKey, editionOntoPage(before.current, content, dimensions))
      }}
      onKeep={keep}
      onDone={finish}
    />
  )
}

interface TextEditorProps {
  readonly interaction: PageInteraction
  /** The page's place in the viewport's scene */
  readonly viewportIndex: number
}

/** Where the text of a selected markup is written */
export function TextEditor({ interaction, viewportIndex }: TextEditorProps) {
  const { markups, editedTextId } = interaction.state
  const index = markups.selectedAnnotations.findIndex(({ id }) => id === editedTextId)
  const [stored, shown] = [markups.selectedAnnotations[index], markups.changedSelectedAnnotations[index]]
  const renamed = useRef({ id: '', key: '' })
  if (!stored || !shown || !markups.canEdit) return null
  const text = withoutReference(shown)
  const key = renamed.current.id === stored.id ? renamed.current.key : stored.id
  const onNewId = (id: string) => {
    renamed.current = { id, key }
  }
  return isText(text) && <StoredText key={key} {...{ interaction, stored, text, viewportIndex, onNewId }} />
}

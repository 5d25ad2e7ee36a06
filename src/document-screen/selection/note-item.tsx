import { useRef } from 'react'
import { isTextType } from '@/annotations/kinds'
import { type AnnotationRecord, isReferenceAnnotation } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { editAnnotations } from '@/canvas/interaction/annotation-flags'
import { dispatch, getState } from '@/core/store/access'
import { getAnnotation } from '@/documents/annotations/collection'
import { canvasPageAnnotationsCreate } from '@/sync/annotation-intents/page-intents'
import { joinWritten, tellWords } from '@/sync/lost-words'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { translate } from '@/ui/messages/lookup'
import { BarWindow } from './bar-item'
import { NoteEditor } from './note-editor'
import { useSelectionData } from './selection-data'

const NOTE = translate('selectionMenu.note')

/** The words of a single markup. Those of the file can be read only. */
export function NoteItem() {
  const { note, single, pageKey, page, canEditAll } = useSelectionData().data
  const isDone = useRef(false)
  if (!note || !single || !pageKey) return null
  const isEditable = canEditAll && !isReferenceAnnotation(single)
  function write(annotation: AnnotationRecord, content: string): AnnotationRecord {
    const written = { ...annotation, content }
    return isTextType(written.type) && page?.dimensions
      ? autosizeTextAnnotation(written, page.dimensions, { heightOnly: true })
      : written
  }
  function save(content: string, before: string, step: string): void {
    if (!pageKey || !single) return
    // Somebody may have deleted the markup, but not these words.
    if (!getAnnotation(getState(), pageKey, single.id)) {
      return void canvasPageAnnotationsCreate(pageKey, write(single, content))
    }
    const join = (annotation: AnnotationRecord) =>
      write(annotation, joinWritten(before, content, annotation.content ?? ''))
    if (!dispatch(editAnnotations(pageKey, [single.id], join, { step }))) {
      tellWords('You can no longer change the note in which you were writing', content)
    }
  }
  return (
    <BarWindow label={NOTE} icon={ICON_DEFINITIONS.note} width={280} onEscape={() => (isDone.current = true)}>
      {isEditable ? (
        <NoteEditor
          key={single.id}
          markup={single}
          label={NOTE}
          placeholder={translate('selectionMenu.note.placeholder')}
          note={note}
          isDone={isDone}
          onSave={save}
        />
      ) : (
        <p className="max-h-64 overflow-y-auto text-sm whitespace-pre-wrap">{note}</p>
      )}
    </BarWindow>
  )
}

import { useEffect, useRef, useState } from 'react'
import { isTextType } from '@/annotations/kinds'
import { type AnnotationRecord, isReferenceAnnotation } from '@/annotations/records'
import { autosizeTextAnnotation } from '@/annotations/text-box-fitting'
import { editAnnotations } from '@/canvas/interaction/annotation-flags'
import { useWindowEvent } from '@/core/hooks/effects'
import { useLatestRef } from '@/core/hooks/values'
import { dispatch } from '@/core/store/access'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { Button } from '@/ui/kit/button/button'
import { TextArea } from '@/ui/kit/input/input'
import { Popover } from '@/ui/kit/popover'
import { Field } from '@/ui/kit/property-panel'
import { getEditorTranslation } from '@/ui/messages/lookup'
import { BarWindow } from './bar-item'
import { useSelectionData } from './selection-data'

const NOTE = getEditorTranslation('selectionMenu.note')

interface NoteEditorProps {
  readonly note: string
  /** Nothing more is to be saved: it was, or the user has cancelled. */
  readonly isDone: { current: boolean }
  readonly onSave: (note: string) => void
}

function NoteEditor({ note, isDone, onSave }: NoteEditorProps) {
  const [text, setText] = useState(note)
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    isDone.current = false
    const end = field.current?.value.length ?? 0
    field.current?.focus()
    field.current?.setSelectionRange(end, end)
  }, [isDone])
  const save = () => {
    if (isDone.current || text === note) return
    isDone.current = true
    onSave(text)
  }
  // A press beside the window closes it, too, and must not cost the words.
  const leave = useLatestRef(save)
  useEffect(() => () => leave.current(), [leave])
  useWindowEvent('pagehide', save, { capture: true })
  return (
    <div data-note className="flex flex-col gap-3">
      <Field label={NOTE}>
        <TextArea
          ref={field}
          variant="outline"
          ghost
          aria-label={NOTE}
          placeholder={getEditorTranslation('selectionMenu.note.placeholder')}
          className="h-25 resize-none text-sm"
          value={text}
          onValueChange={(next) => setText(String(next))}
          onKeyDown={(event) => {
            if (event.key !== 'Enter' || !(event.metaKey || event.ctrlKey)) return
            event.preventDefault()
            save()
            event.currentTarget.closest('[data-note]')?.querySelector<HTMLButtonElement>('[data-close]')?.click()
          }}
        />
      </Field>
      <div className="flex justify-end gap-2">
        <Popover.Close asChild>
          <Button data-close size="sm" onClick={() => (isDone.current = true)}>
            {getEditorTranslation('actions.cancel')}
          </Button>
        </Popover.Close>
        <Popover.Close asChild>
          <Button size="sm" primary onClick={save}>
            {getEditorTranslation('actions.save')}
          </Button>
        </Popover.Close>
      </div>
    </div>
  )
}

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
  const save = (content: string) =>
    void dispatch(editAnnotations(pageKey, [single.id], (annotation) => write(annotation, content)))
  return (
    <BarWindow label={NOTE} icon={ICON_DEFINITIONS.note} width={280} onEscape={() => (isDone.current = true)}>
      {isEditable ? (
        <NoteEditor key={note} note={note} isDone={isDone} onSave={save} />
      ) : (
        <p className="max-h-64 overflow-y-auto text-sm whitespace-pre-wrap">{note}</p>
      )}
    </BarWindow>
  )
}

import { useEffect, useRef, useState } from 'react'
import { isTextMarkupType } from '@/annotations/kinds'
import { type AnnotationRecord, flattenIfReference, isReferenceAnnotation } from '@/annotations/records'
import { useUnfinishedWork } from '@/canvas/interaction/unfinished-work'
import { useLeaving } from '@/core/hooks/leaving'
import { useLatestRef } from '@/core/hooks/values'
import { newId } from '@/core/values/ids'
import { Button } from '@/ui/kit/button/button'
import { TextArea } from '@/ui/kit/input/input'
import { useWrittenText } from '@/ui/kit/input/typed-text'
import { Popover } from '@/ui/kit/popover'
import { Field } from '@/ui/kit/property-panel'
import { translate } from '@/ui/messages/lookup'

interface NoteEditorProps {
  readonly label: string
  readonly placeholder: string
  readonly note: string
  /** Whose words they are */
  readonly markup: AnnotationRecord
  /** Nothing more is to be saved: it was, or the user has cancelled. */
  readonly isDone: { current: boolean }
  /** All that is saved under the same name of a step is taken back at once. */
  readonly onSave: (note: string, before: string, step: string) => void
}

/** What marks words of the page holds them, line by line; what somebody says of them begins below. Other programs' hold none. */
function beginNote(note: string, { type, geometry }: AnnotationRecord): string {
  if (!note || !isTextMarkupType(type)) return note
  const markedLines = geometry?.filter((command) => command.type === 'M').length
  return note.split('\n').length === markedLines ? `${note}\n` : note
}

/** The words of a markup, of as many lines as it needs, in a popover */
export function NoteEditor({ label, placeholder, note, markup, isDone, onSave }: NoteEditorProps) {
  const { text: typed, write, written } = useWrittenText(note, beginNote(note, markup))
  // The line that was begun for a comment isn't one.
  const text = isTextMarkupType(markup.type) ? typed.replace(/\n$/, '') : typed
  const field = useRef<HTMLTextAreaElement>(null)
  useEffect(() => {
    isDone.current = false
    const end = field.current?.value.length ?? 0
    field.current?.focus()
    field.current?.setSelectionRange(end, end)
  }, [isDone])
  const [step] = useState(newId)
  /** What others see already, and what they saw before */
  const shown = useRef<{ readonly words: string; readonly before: string }>(null)
  const put = (words: string) => {
    const known = shown.current ?? (written && { words: written.before, before: written.before })
    if (!known || known.words === words) return
    shown.current = { words, before: known.before }
    onSave(words, known.words, step)
  }
  const save = () => {
    isDone.current = true
    put(text)
    shown.current = null
  }
  // A press beside the window closes it, too, and must not cost the words.
  const leave = useLatestRef(() => {
    if (!isDone.current) save()
    else if (shown.current) put(shown.current.before)
  })
  useEffect(() => () => leave.current(), [leave])
  useLeaving((isClosing) => {
    if (isDone.current) return
    if (isClosing) save()
    // What came with the file would be another markup from then on.
    else if (!isReferenceAnnotation(markup)) put(text)
  })
  useUnfinishedWork(() => {
    const before = shown.current?.words ?? written?.before
    if (isDone.current || before === undefined || before === text) return null
    const plain = flattenIfReference(markup)
    return { changes: [{ before: { ...plain, content: before }, after: { ...plain, content: text } }] }
  })
  return (
    <div data-note className="flex flex-col gap-3">
      <Field label={label}>
        <TextArea
          ref={field}
          variant="outline"
          ghost
          aria-label={label}
          placeholder={placeholder}
          className="h-25 resize-none text-sm"
          value={typed}
          onValueChange={write}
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
            {translate('actions.cancel')}
          </Button>
        </Popover.Close>
        <Popover.Close asChild>
          <Button size="sm" primary onClick={save}>
            {translate('actions.save')}
          </Button>
        </Popover.Close>
      </div>
    </div>
  )
}

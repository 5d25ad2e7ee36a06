import type { AnnotationRecord } from '@/annotations/records'
import { copyToClipboard } from '@/core/files/clipboard'
import { mergeTexts } from '@/core/text/merge-texts'
import { WORD_FIELDS } from '@/documents/annotations/change-intents'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageWarning } from '@/ui/toasts/toasts-slice'

const MOST_SHOWN = 120

/** Words that can't stand where they were written: they stay here until somebody has copied them, or has read enough. */
export function tellWords(why: string, words: string): void {
  if (!words.trim()) return
  const shown = words.length > MOST_SHOWN ? `${words.slice(0, MOST_SHOWN)}…` : words
  messageWarning(withActions(`${why}: “${shown}”`, { Copy: () => copyToClipboard(words) }), {
    messageId: `words ${words}`,
    timeout: 'none',
  })
}

export const tellLostWords = (lost: readonly string[]): void =>
  tellWords('Somebody else had changed the same words as you', lost.join('\n'))

/** What was written in this window, by the markup */
const written = new Map<string, string>()

export function noteWritten(markup: AnnotationRecord): void {
  written.set(markup.id, WORD_FIELDS.map((field) => markup[field] ?? '').join('\n'))
}

/** Somebody else has had the last say where this user had written. */
export function tellReplacedWords({ id, replacedWords = [] }: AnnotationRecord): void {
  const own = replacedWords.filter((words) => written.get(id)?.includes(words))
  if (own.length === 0) return
  written.delete(id)
  tellWords('Somebody else has changed the same words as you. You had written', own.join('\n'))
}

/** What the user made of a text, with what others have written since */
export function joinWritten(before: string, written: string, now: string): string {
  const { text, lost } = mergeTexts(before, written, now)
  tellLostWords(lost)
  return text
}

import { type KeyboardEvent, useRef, useState } from 'react'
import { flushSync } from 'react-dom'
import { leaveField } from '../dialog/dialog-focus'

/** Enter and Escape leave a field, and do nothing to the form and the window around it. */
export const leaveByKey = (onEscape: () => void) => (event: KeyboardEvent<HTMLElement>) => {
  if (event.key !== 'Enter' && event.key !== 'Escape') return
  event.preventDefault()
  event.stopPropagation()
  // What the field shows when it is left would count again.
  if (event.key === 'Escape') flushSync(onEscape)
  leaveField(event.currentTarget)
}

/** For a field whose text counts when the user is done: with Enter, or by leaving it. Escape forgets what was typed. */
export function useTypedText(onCommit: (text: string) => void) {
  const [typed, setTyped] = useState<string | null>(null)
  // Whoever leaves by a key is asked for the text before the field is drawn again.
  const latest = useRef(typed)
  function set(text: string | null) {
    latest.current = text
    setTyped(text)
  }
  const forget = () => set(null)
  function commit() {
    const text = latest.current
    forget()
    if (text !== null) onCommit(text)
  }
  return {
    /** Null while nobody types */
    typed,
    type: (text: string | number) => set(String(text)),
    forget,
    commit,
    /** For the field itself */
    leaving: { onBlur: commit, onKeyDown: leaveByKey(forget) },
  }
}

/**
 * For a small window whose text counts with its last button. Others may change it meanwhile: that shows until somebody types,
 * and who types nothing writes nothing. The field may begin with more than the text, such as an empty line.
 */
export function useWrittenText(value: string, begun = value) {
  const [written, setWritten] = useState<{ readonly text: string; readonly before: string } | null>(null)
  return {
    text: written?.text ?? begun,
    write: (text: string | number) => setWritten((last) => ({ text: String(text), before: last?.before ?? value })),
    /** With what was there before the first key; null where nothing has changed */
    written: written && written.text !== written.before ? written : null,
  }
}

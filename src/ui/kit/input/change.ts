import type { ChangeEvent } from 'react'

type TextElement = HTMLInputElement | HTMLTextAreaElement

export interface ChangeHandlers<Element extends TextElement = HTMLInputElement> {
  /** Gets the new text, before `onChange` gets the event. */
  onValueChange?: (value: string) => void
  onChange?: (event: ChangeEvent<Element>) => void
}

export function changeHandler<Element extends TextElement>({ onValueChange, onChange }: ChangeHandlers<Element>) {
  return (event: ChangeEvent<Element>) => {
    onValueChange?.(event.target.value)
    onChange?.(event)
  }
}

import { createElement, type ElementType, type ReactNode, useRef } from 'react'
import { PDF_AND_IMAGE_ACCEPT } from '@/core/files/file-types'
import { ClassicButton } from '../button/classic-button'

export interface FileInputProps {
  /** Gets nothing when the user has chosen nothing. */
  onPick?: ((file: File | undefined) => void) | undefined
  /** The button */
  component?: ElementType | undefined
  disabled?: boolean | undefined
  children?: ReactNode
  [prop: string]: unknown
}

/** A button that lets the user pick one PDF or picture. */
export function FileInput({ onPick, component = ClassicButton, children, ...rest }: FileInputProps) {
  const input = useRef<HTMLInputElement>(null)
  const open = () => {
    if (!rest.disabled) input.current?.click()
  }
  return (
    <>
      {createElement(component, { ...rest, onClick: open }, children)}
      <input
        ref={input}
        type="file"
        hidden
        accept={PDF_AND_IMAGE_ACCEPT}
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? []
          // The same file may be picked again.
          currentTarget.value = ''
          onPick?.(file)
        }}
      />
    </>
  )
}
FileInput.displayName = 'FileInput'

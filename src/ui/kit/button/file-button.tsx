import { useRef } from 'react'
import { Button, type ButtonProps } from './button'

interface FileButtonProps extends Omit<ButtonProps, 'onClick'> {
  /** As the browser's input wants it */
  readonly accept: string
  readonly multiple?: boolean | undefined
  readonly onFiles: (files: readonly File[]) => void
}

/** Opens the system's file chooser. */
export function FileButton({ accept, multiple = false, onFiles, ...rest }: FileButtonProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...rest} onClick={() => input.current?.click()} />
      <input
        ref={input}
        type="file"
        hidden
        multiple={multiple}
        accept={accept}
        onChange={({ currentTarget }) => {
          const files = [...(currentTarget.files ?? [])]
          // The same file may be picked again.
          currentTarget.value = ''
          if (files.length > 0) onFiles(files)
        }}
      />
    </>
  )
}

import { type ReactNode, useRef } from 'react'
import { PDF_AND_IMAGE_ACCEPT, PDF_AND_IMAGE_EXTENSIONS } from '@/core/files/file-types'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { type OpenFileOptions, openFile } from './open-file'

/** Some systems know a file by its extension only. */
const ACCEPT = [PDF_AND_IMAGE_ACCEPT, ...PDF_AND_IMAGE_EXTENSIONS].join(',')

interface OpenButtonProps extends Omit<ButtonProps, 'onClick'> {
  readonly options?: OpenFileOptions
  readonly children: ReactNode
}

/** Lets the user pick a file of this device. */
export function OpenButton({ options, children, ...rest }: OpenButtonProps) {
  const input = useRef<HTMLInputElement>(null)
  return (
    <>
      <Button {...rest} onClick={() => input.current?.click()}>
        {children}
      </Button>
      <input
        ref={input}
        type="file"
        hidden
        accept={ACCEPT}
        onChange={({ currentTarget }) => {
          const [file] = currentTarget.files ?? []
          // The same file may be picked again.
          currentTarget.value = ''
          if (file) openFile(file, options)
        }}
      />
    </>
  )
}

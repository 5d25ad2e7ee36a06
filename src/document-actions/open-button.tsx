import { PDF_AND_IMAGE_ACCEPT, PDF_AND_IMAGE_EXTENSIONS } from '@/core/files/file-types'
import type { ButtonProps } from '@/ui/kit/button/button'
import { FileButton } from '@/ui/kit/button/file-button'
import { type OpenFileOptions, openFile } from './open-file'

/** Some systems know a file by its extension only. Drawings become PDFs as they are opened. */
const ACCEPT = [PDF_AND_IMAGE_ACCEPT, ...PDF_AND_IMAGE_EXTENSIONS, '.dwg'].join(',')

interface OpenButtonProps extends Omit<ButtonProps, 'onClick'> {
  readonly options?: OpenFileOptions
  /** Closes what would lie over the document. */
  readonly onPicked?: (() => void) | undefined
}

/** Lets the user pick a file of this device, and opens it. */
export const OpenButton = ({ options, onPicked, ...rest }: OpenButtonProps) => (
  <FileButton
    {...rest}
    accept={ACCEPT}
    onFiles={([file]) => {
      if (!file) return
      onPicked?.()
      void openFile(file, options)
    }}
  />
)

/*
 * Joins a file picker to the action that opens documents: options for opening are split from the
 * props of the input, which go on to it unchanged.
 */
import { type OpenFileOptions, openFile } from '@/document-actions/open-file'
import { FileInput, type FileInputProps } from '@/ui/older-kits/input/file-input'
import { messageInfo } from '@/ui/toasts/toasts-slice'

interface OpenFileInputProps extends Omit<FileInputProps, 'onPick'>, OpenFileOptions {
  onDone?: (() => void) | undefined
}

/** A button that opens a file of this device as a document. */
export function OpenFileInput({
  onDone,
  forceUpload,
  shareDocument,
  withoutAutoUpload,
  withoutNavigation,
  ...rest
}: OpenFileInputProps) {
  async function open(file: File | undefined) {
    // Picking can end without a file, which gives a message and doesn't count as done.
    if (!file) return void messageInfo('No file were selected to open.')
    const options = { forceUpload, shareDocument, withoutAutoUpload, withoutNavigation }
    // onDone runs only after a truthy result; a rejection passes it by as well.
    if (await openFile(file, options)) onDone?.()
  }
  return <FileInput {...rest} onPick={open} />
}
OpenFileInput.displayName = 'OpenFileInput'

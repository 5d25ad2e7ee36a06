import type { ChangeEvent, DragEvent } from 'react'
import { describeAccept, isAcceptedFile } from '@/core/files/accepted-files'
import { mimeTypeForExtension, PDF_MIME_TYPE } from '@/core/files/file-types'
import { tellUser } from '@/core/storage/tell-user'
import { useOwnFileDrop } from '../../app-dialogs'
import { InputBase, type InputBaseProps } from './input-base'

export interface InputFileProps extends Omit<InputBaseProps, 'onValueChange'> {
  /** Kinds such as "pdf" or "image/*", extensions such as ".png", or the attribute's own text */
  accept?: string | readonly string[] | undefined
  multiple?: boolean | undefined
  /** Gets the accepted files; the same file can then be picked again. */
  onPick?: ((files: File[]) => void) | undefined
  onValueChange?: ((value: File | File[] | undefined) => void) | undefined
  /** Without it, the user is told which files are of the wrong kind. */
  onReject?: ((files: File[]) => void) | undefined
  /** Whether what is dragged over the input will do; null when it leaves */
  onDragging?: ((state: 'ok' | 'ko' | null) => void) | undefined
}

const acceptText = (accept: NonNullable<InputFileProps['accept']>): string =>
  typeof accept === 'string'
    ? accept
    : accept.map((entry) => (entry.startsWith('.') ? entry : (mimeTypeForExtension(entry) ?? entry))).join(',')

function tellRejected(files: readonly File[], accept: string) {
  const names = files.map(({ name }) => `"${name}"`).join(', ')
  tellUser(`${names} can't be used here. Allowed: ${describeAccept(accept)}.`)
}

/** Lies unseen over its parent and takes files that are picked or dropped there. */
export function InputFile({
  accept = PDF_MIME_TYPE,
  multiple = false,
  onPick,
  onValueChange,
  onReject,
  onDragging,
  inputProps,
  ...rest
}: InputFileProps) {
  const allowed = acceptText(accept)
  const takesDrops = Boolean(onDragging)
  useOwnFileDrop(takesDrops)

  function pick({ target }: ChangeEvent<HTMLInputElement>) {
    const files = [...(target.files ?? [])]
    const accepted = files.filter((file) => isAcceptedFile(allowed, file))
    const rejected = files.filter((file) => !accepted.includes(file))
    if (rejected.length) onReject ? onReject(rejected) : tellRejected(rejected, allowed)
    if (!onPick) return onValueChange?.(multiple ? accepted : accepted[0])
    target.value = ''
    if (accepted.length) onPick(accepted)
  }
  function judge({ dataTransfer }: DragEvent) {
    const [item] = dataTransfer.items
    // Some systems don't tell a file's type before it is dropped.
    const fits = item?.kind === 'file' && (!item.type || isAcceptedFile(allowed, item))
    onDragging?.(fits ? 'ok' : 'ko')
  }
  const leave = () => onDragging?.(null)
  return (
    <InputBase
      style="absolute absolute-fill"
      inputStyle={['absolute absolute-fill full cursor-pointer', { opacity: 0 }]}
      {...rest}
      type="file"
      onChange={pick}
      inputProps={{
        ...inputProps,
        ...{ accept: allowed, multiple },
        ...(takesDrops && { onDragEnter: judge, onDragLeave: leave, onDrop: leave }),
      }}
    />
  )
}

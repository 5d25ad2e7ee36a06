import { extensionForMimeType } from '@/core/files/file-types'
import { newId } from '@/core/values/ids'

/** A file that a tool is given, or that it has made. */
export interface ToolFile {
  readonly file: File
  readonly id: string
  /** Bytes of the file that it was made from */
  readonly originalSize: number
  readonly compressedSize?: number
  readonly fromExtension?: string | undefined
  readonly toExtension?: string | undefined
}

export const toolInputFile = (file: File): ToolFile => ({ file, id: newId(), originalSize: file.size })

export const compressedToolFile = (original: File, file: File): ToolFile => ({
  ...toolInputFile(file),
  originalSize: original.size,
  compressedSize: file.size,
})

export const convertedToolFile = (original: File, file: File, toExtension: string): ToolFile => ({
  ...toolInputFile(file),
  originalSize: original.size,
  fromExtension: extensionForMimeType(original.type),
  toExtension,
})

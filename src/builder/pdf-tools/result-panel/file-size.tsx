import { formatBytes, percentReduction } from '@/core/values/sizes'
import type { ToolFile } from '../tool-files'

/** The size of a file, and what has been saved of it */
export function FileSize({ file: { file, originalSize, compressedSize } }: { readonly file: ToolFile }) {
  if (!compressedSize) return formatBytes(file.size)
  const saving = percentReduction(originalSize, compressedSize)
  if (saving <= 0) return formatBytes(originalSize)
  return (
    <>
      <s>{formatBytes(originalSize)}</s>{' '}
      <strong className="font-semibold text-lime-700 dark:text-lime-400">
        {formatBytes(compressedSize)} ({saving}% smaller)
      </strong>
    </>
  )
}

import { formatBytes } from '@/core/values/sizes'
import { pluralize } from '@/core/values/text'

/** "5MB (12 pages)", as far as it is known */
export function describeSize(bytes: number | undefined, pageCount: number): string {
  const pages = pageCount > 0 ? `(${pageCount} ${pluralize('page', pageCount)})` : ''
  return [bytes === undefined ? '' : formatBytes(bytes, 1024), pages].filter(Boolean).join(' ')
}

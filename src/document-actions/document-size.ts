const UNITS = ['B', 'KB', 'MB', 'GB'] as const

export function formatFileSize(bytes: number): string {
  const step = Math.min(UNITS.length - 1, Math.max(0, Math.floor(Math.log2(Math.max(1, bytes)) / 10)))
  return `${Math.round(bytes / 1024 ** step)}${UNITS[step]}`
}

/** "5MB (12 pages)", as far as it is known */
export function describeSize(bytes: number | undefined, pageCount: number): string {
  const pages = pageCount > 0 ? `(${pageCount} page${pageCount === 1 ? '' : 's'})` : ''
  return [bytes === undefined ? '' : formatFileSize(bytes), pages].filter(Boolean).join(' ')
}

import { UnexpectedError } from '@/core/errors'
import { copyToClipboard } from '@/core/files/clipboard'

declare global {
  interface Window {
    /** For the console: makes an icon's record of a drawing. */
    _iconGenerator?: typeof generateIcon
  }
}

/** The view box and all paths of an SVG text, on the clipboard and in the console, for the table of icons. */
function generateIcon(text: string, copy = true): void {
  const drawing = new DOMParser().parseFromString(text, 'text/html').querySelector('svg')
  UnexpectedError.assert(drawing, 'The text holds no svg element')
  const paths = [...drawing.querySelectorAll('path')]
  const record = {
    viewBox: drawing.getAttribute('viewBox'),
    path: paths.map((path) => path.getAttribute('d')).join(''),
  }
  if (copy) copyToClipboard(JSON.stringify(record)).catch(console.error)
  console.log(record)
}

export function installIconGenerator(): void {
  window._iconGenerator = generateIcon
}

import { BadInputError } from '../errors'

async function write(content: string | Blob): Promise<void> {
  if (typeof content === 'string') return navigator.clipboard.writeText(content)
  return navigator.clipboard.write([new ClipboardItem({ [content.type]: content })])
}

/** The way of older browsers, and of pages without a certificate: it needs no permission. */
function copyThroughTextArea(text: string): void {
  const area = document.createElement('textarea')
  area.value = text
  area.readOnly = true
  Object.assign(area.style, { position: 'absolute', left: '-9999px' })
  document.body.append(area)
  area.select()
  document.execCommand('copy')
  area.remove()
}

/** Puts text or a file on the system's clipboard. */
export async function copyToClipboard(content: string | Blob): Promise<void> {
  if (typeof content !== 'string' && !(content instanceof Blob)) {
    throw new BadInputError('BAD_INPUT_CLIPBOARD_CONTENT', 'Unsupported content type')
  }
  try {
    await write(content)
  } catch (failure) {
    // Only text has another way.
    if (typeof content !== 'string') throw failure
    copyThroughTextArea(content)
  }
}

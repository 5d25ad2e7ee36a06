import { pluralize } from '@/core/values/text'
import { LONG_MESSAGE_TIMEOUT, messageInfo } from '@/ui/toasts/toasts-slice'

/** For whoever has just made these copies of signed files. */
export function tellSignatureEnd(titles: readonly string[]): void {
  const names = titles.map((title) => `"${title}"`).join(', ')
  const what = `${pluralize('file', titles.length)} ${names} ${titles.length > 1 ? 'have' : 'has'}`
  messageInfo(`The new ${what} no digital signature: that doesn't hold for a document that has changed.`, {
    messageId: `signature ${names}`,
    timeout: LONG_MESSAGE_TIMEOUT,
  })
}

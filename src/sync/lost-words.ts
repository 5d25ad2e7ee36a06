import { copyToClipboard } from '@/core/files/clipboard'
import { withActions } from '@/ui/toasts/toast-actions'
import { messageWarning } from '@/ui/toasts/toasts-slice'

const shortened = (words: string) => (words.length > 120 ? `${words.slice(0, 120)}…` : words)

/** Two have written in the same place, and only one can stand there: what the other one wrote must not be gone. */
export function tellLostWords(lost: readonly string[]): void {
  if (lost.length === 0) return
  const words = lost.join('\n')
  const told = `Somebody else had changed the same words as you, to “${shortened(words)}”.`
  messageWarning(withActions(told, { Copy: () => copyToClipboard(words) }), {
    messageId: `lost words ${words}`,
    timeout: 'none',
  })
}

import { Button } from '../kit/button/button'
import type { ToastContent } from './toasts-slice'

/** A message that offers something to do, each by its name. Whatever is chosen closes the message. */
export const withActions =
  (text: string, actions: Readonly<Record<string, () => unknown>>): ToastContent =>
  ({ onClose }) => (
    <span className="flex items-center gap-1">
      <span className="mr-1 wrap-anywhere">{text}</span>
      {Object.entries(actions).map(([name, run]) => (
        <Button
          key={name}
          size={null}
          className="min-h-6 rounded px-2 font-semibold hover:bg-white/15 pointer-coarse:min-h-9"
          onClick={() => {
            onClose?.()
            void run()
          }}
        >
          {name}
        </Button>
      ))}
    </span>
  )

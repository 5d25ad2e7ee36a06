import { Button } from '@/ui/kit/button/button'
import { MessageContent, Messages } from '@/ui/toasts/toast-banners'
import {
  messageCritical,
  messageCustom,
  messageError,
  messageInfo,
  messageSuccess,
  messageWarning,
} from '@/ui/toasts/toasts-slice'
import { Row, Section, type SectionProps } from '../section'
import type { SectionEntry } from '../section-table'

export const entry: SectionEntry = {
  group: 'molecules',
  id: 'toasts',
  title: 'Toasts',
  words: 'Messages MessageContent message notification banner',
}

const close = () => {}

export default function Toasts({ id }: SectionProps) {
  return (
    <Section title="Toasts" id={id}>
      <div className="flex flex-col items-start gap-2">
        <MessageContent type="success" onClose={close} className="max-w-fit">
          3 email invitations sent.
        </MessageContent>
        <MessageContent type="info" onClose={close} className="max-w-fit">
          Share link copied to clipboard
        </MessageContent>
        <MessageContent type="warning" onClose={close} className="max-w-fit">
          You’re offline. Changes stay on this device.
        </MessageContent>
        <MessageContent type="error" onClose={close} className="max-w-sm">
          Oops, something went wrong while setting page scale, try again later or contact support
        </MessageContent>
        <MessageContent type="error" className="max-w-fit">
          Without a close mark
        </MessageContent>
      </div>
      <Row label="Show one">
        <Button size="sm" variant="outline" ghost onClick={() => void messageInfo('For your information')}>
          Info
        </Button>
        <Button size="sm" variant="outline" ghost onClick={() => void messageSuccess('It worked')}>
          Success
        </Button>
        <Button size="sm" variant="outline" ghost onClick={() => void messageWarning('Take care')}>
          Warning
        </Button>
        <Button size="sm" variant="outline" ghost onClick={() => void messageError('It failed')}>
          Error
        </Button>
        <Button size="sm" variant="outline" ghost onClick={() => void messageCritical('showing the showcase')}>
          Critical
        </Button>
        <Button
          size="sm"
          variant="outline"
          ghost
          onClick={() =>
            void messageCustom(({ onClose }) => (
              <button
                type="button"
                onClick={onClose}
                className="pointer-events-auto mt-2 rounded-full bg-white px-4 py-2 text-sm text-black shadow-md"
              >
                A toast of its own making
              </button>
            ))
          }
        >
          Custom
        </Button>
      </Row>
      <Messages />
    </Section>
  )
}

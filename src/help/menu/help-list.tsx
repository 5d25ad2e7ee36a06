import { Dialog } from '@/ui/kit/dialog/dialog'
import { HelpItems } from './help-items'

/** The help menu, where a bar has no room for its button */
export const HelpList = () => (
  <Dialog.Content aria-describedby={undefined} className="w-[360px] p-3">
    <div className="mb-1 flex items-center justify-between pl-2.5">
      <Dialog.Title className="font-semibold text-lg">Help</Dialog.Title>
      <Dialog.Close />
    </div>
    <HelpItems />
  </Dialog.Content>
)

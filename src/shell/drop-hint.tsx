import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'

export function DropHint() {
  return (
    <div className="pointer-events-none fixed inset-0 z-[9000] flex flex-col items-center justify-center gap-3 bg-black/80 text-white">
      <QlIcon icon={ICON_DEFINITIONS.upload} width={40} />
      <span className="text-2xl font-semibold">Drop the file to open it</span>
    </div>
  )
}

import { AccountMenu } from '@/account/account-menu'
import { OpenButton } from '@/document-actions/open-button'
import { LogoWatermark } from '@/ui/icons/logo'

/** Nothing is open yet. */
export function EmptyPage() {
  return (
    <main className="relative flex size-full flex-col items-center justify-center gap-5 bg-back-100 p-6 text-center text-fore-100">
      <div className="absolute top-3 right-3">
        <AccountMenu showsName />
      </div>
      <LogoWatermark width={150} />
      <div className="max-w-sm">
        <h1 className="text-2xl font-semibold">Open a PDF and draw on it</h1>
        <p className="mt-1 text-fore-200">
          <span className="block pointer-coarse:hidden">Drop it anywhere in this window.</span>
          It stays on this device.
        </p>
      </div>
      <OpenButton primary plain cta>
        Open a file
      </OpenButton>
    </main>
  )
}

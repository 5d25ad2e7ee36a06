import { LogoWatermark } from '@/ui/icons/logo'

/** Stands in for a screen whose code is on its way. What comes at once must not flicker. */
export function Splash() {
  return (
    <div
      role="status"
      aria-label="Loading"
      className="animate-in fade-in-0 flex size-full items-center justify-center text-fore-100 [animation-delay:200ms] [animation-fill-mode:backwards]"
    >
      <LogoWatermark width={150} />
    </div>
  )
}

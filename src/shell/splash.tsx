import { LogoWatermark } from '@/ui/icons/logo'

/** Stands in for a screen whose code is on its way, or for what is done meanwhile. What comes at once must not flicker. */
export function Splash({ children }: { readonly children?: string | undefined }) {
  return (
    <div
      role="status"
      aria-label={children ?? 'Loading'}
      className="animate-in fade-in-0 flex size-full flex-col items-center justify-center gap-4 text-fore-100 [animation-delay:200ms] [animation-fill-mode:backwards]"
    >
      <LogoWatermark width={150} />
      {children && <p className="text-sm text-fore-200">{children}</p>}
    </div>
  )
}

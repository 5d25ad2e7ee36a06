import type { ReactNode } from 'react'

interface CallOutBannerProps {
  readonly icon: ReactNode
  readonly title: string
  readonly description: string
  readonly callToAction: ReactNode
}

/** Says what something is, and leads on to it. */
export const CallOutBanner = ({ icon, title, description, callToAction }: CallOutBannerProps) => (
  <div className="flex w-full flex-col items-center gap-4 sm:flex-row sm:justify-between">
    <div className="flex flex-col items-center gap-4 sm:flex-row">
      <div className="flex w-12 shrink-0 justify-center">{icon}</div>
      <div className="max-sm:text-center">
        <div className="font-bold text-lg">{title}</div>
        <div className="mt-1 text-fore-200 text-sm">{description}</div>
      </div>
    </div>
    <div className="shrink-0">{callToAction}</div>
  </div>
)

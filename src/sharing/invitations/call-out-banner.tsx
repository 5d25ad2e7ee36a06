import type { ReactNode } from 'react'
import { cx } from '@/ui/style/class-names'

interface HeadingProps {
  readonly title: ReactNode
  readonly description: ReactNode
  readonly isCentred?: boolean
  /** Beside the texts, or below them on phones */
  readonly rightContent?: ReactNode
}

/** A title over a line or two about it */
export const Heading = ({ title, description, isCentred = false, rightContent }: HeadingProps) => (
  <div className="flex grow flex-col gap-3 sm:flex-row sm:items-center">
    <div className={cx('grow max-sm:text-center', isCentred && 'text-center')}>
      <div className="font-bold text-lg">{title}</div>
      <div className="mt-1 text-fore-200 text-sm">{description}</div>
    </div>
    {rightContent && <div className="shrink-0">{rightContent}</div>}
  </div>
)

interface CallOutBannerProps {
  readonly icon: ReactNode
  readonly title: ReactNode
  readonly description: ReactNode
  readonly callToAction?: ReactNode
  readonly isVertical?: boolean
}

/** Says what something is, and leads on to it. */
export const CallOutBanner = ({ icon, title, description, callToAction, isVertical = false }: CallOutBannerProps) => (
  <div className={cx('flex w-full flex-col items-center gap-4', !isVertical && 'sm:flex-row sm:justify-between')}>
    <div className={cx('flex flex-col items-center gap-4', !isVertical && 'sm:flex-row')}>
      <div className="flex w-12 shrink-0 justify-center">{icon}</div>
      <Heading title={title} description={description} isCentred={isVertical} />
    </div>
    {callToAction && <div className="shrink-0">{callToAction}</div>}
  </div>
)

import type { ReactNode } from 'react'
import { cx } from '../style/class-names'

interface FailureViewProps {
  /** A drawing some 40 px high */
  readonly icon?: ReactNode
  /** What it is about, where its name is known */
  readonly name?: string | undefined
  readonly title: ReactNode
  readonly description?: ReactNode
  /** The way on first, then the way back */
  readonly children?: ReactNode
  readonly className?: string
}

/** Stands where something can't be shown, says why, and leads on. */
export const FailureView = ({ icon, name, title, description, children, className }: FailureViewProps) => (
  <div
    className={cx(
      'flex size-full flex-col items-center justify-center gap-5 overflow-auto p-6 text-center text-fore-100',
      className,
    )}
  >
    {icon && <span className="text-fore-300">{icon}</span>}
    <div role="alert" className="max-w-[480px]">
      {name && <p className="mb-1 text-sm text-fore-200 wrap-anywhere">{name}</p>}
      <h1 className="text-xl font-semibold">{title}</h1>
      {description && <p className="mt-2 text-fore-200 text-balance">{description}</p>}
    </div>
    {children && <div className="mt-1 flex flex-wrap items-center justify-center gap-3">{children}</div>}
  </div>
)

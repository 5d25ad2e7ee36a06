import type { ReactNode } from 'react'
import { cx } from '@/ui/style/class-names'
import { useTool } from '../tool-page/tool-context'

/** Files at the left, what is done with them at the right; on narrow screens one above the other. */
export const ToolLayout = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex min-h-0 flex-1 flex-col overflow-y-auto lg:flex-row lg:overflow-hidden">{children}</div>
)

export const LayoutLeft = ({ children }: { readonly children: ReactNode }) => {
  const { isModal } = useTool()
  return (
    <div className={cx('flex min-w-0 flex-col bg-back-200 lg:h-full lg:flex-1', isModal && 'lg:pt-14')}>{children}</div>
  )
}

export function ToolPanel({ children }: { readonly children: ReactNode }) {
  const { isModal } = useTool()
  return (
    <div
      className={cx(
        'flex w-full flex-1 flex-col gap-5 border-fore-500 bg-back-100 p-6 max-lg:border-t',
        'lg:h-full lg:w-[400px] lg:flex-none lg:overflow-y-auto lg:border-l',
        isModal && 'lg:pt-16',
      )}
    >
      {children}
    </div>
  )
}

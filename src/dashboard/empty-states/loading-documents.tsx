import { Logo } from '@/ui/icons/logo'

const COUNT = 12

interface LoadingDocumentsProps {
  readonly rowHeight: number
  readonly columns: number
}

const BAR = 'block h-2.5 animate-pulse rounded-full bg-back-300'

/** Bars where documents will be */
export const LoadingDocuments = ({ rowHeight, columns }: LoadingDocumentsProps) => (
  <div
    role="status"
    aria-label="Loading documents"
    className="grid"
    style={{ gridTemplateColumns: `repeat(${columns}, 1fr)` }}
  >
    {Array.from({ length: COUNT }, (_, index) => (
      // biome-ignore lint/suspicious/noArrayIndexKey: all are alike.
      <div key={index} className="flex items-center gap-3 px-3" style={{ height: rowHeight }}>
        <Logo auto className="shrink-0 opacity-30" width={columns > 1 ? 32 : 12} />
        <span className={BAR} style={{ width: '35%' }} />
        <span className={BAR} style={{ width: '12%' }} />
      </div>
    ))}
  </div>
)

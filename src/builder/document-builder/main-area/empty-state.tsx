import { LoadingLogo } from '@/ui/kit/loading'
import { T } from '@/ui/messages/lookup'
import { useBuilder } from '../builder-state'

const PdfSheet = () => (
  <svg width={64} height={78} viewBox="0 0 64 78" fill="none" aria-hidden className="text-fore-300">
    <path d="M6 2h36l20 19v51a4 4 0 0 1-4 4H6a4 4 0 0 1-4-4V6a4 4 0 0 1 4-4Z" className="fill-back-100" />
    <path
      d="M42 2v15a4 4 0 0 0 4 4h16L42 2H6a4 4 0 0 0-4 4v66a4 4 0 0 0 4 4h52a4 4 0 0 0 4-4V21"
      stroke="currentColor"
      strokeWidth={1.5}
      strokeLinejoin="round"
    />
    <path d="M12 58h40M12 65h26M12 14h18M12 21h12" stroke="currentColor" strokeWidth={2} strokeLinecap="round" />
    <rect x={2} y={32} width={46} height={18} rx={2} fill="#14234B" />
    <text x={25} y={46} textAnchor="middle" fill="#fff" fontSize={13} fontWeight={700} fontFamily="inherit">
      PDF
    </text>
  </svg>
)

/** Stands for the pages while there are none. */
export function EmptyState() {
  const { isBusy } = useBuilder()
  return (
    <div className="flex min-h-0 flex-1 flex-col items-center justify-center gap-4 p-6 text-center">
      <div className="flex h-20 items-center">{isBusy ? <LoadingLogo width={56} /> : <PdfSheet />}</div>
      <h2 className="font-semibold text-xl">
        <T t="builder.empty.merge.title" />
      </h2>
      <ul className="list-disc space-y-2 pl-4 text-left text-fore-200 text-sm">
        <li>
          <T t="builder.empty.merge.description.line1" />
        </li>
        <li>
          <T t="builder.empty.merge.description.line2" />
        </li>
        <li>
          <T t="builder.empty.merge.description.line3" />
        </li>
      </ul>
    </div>
  )
}

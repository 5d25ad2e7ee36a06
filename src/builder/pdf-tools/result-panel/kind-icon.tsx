import type { CSSProperties } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'

const KIND_COLORS = new Map<string, string>([
  ...['doc', 'docx', 'word'].map((kind) => [kind, 'rgb(32 101 194)'] as const),
  ['rtf', 'rgb(46 106 158)'],
  ['txt', 'rgb(118 82 214)'],
  ['html', 'rgb(24 120 60)'],
  ['dwg', 'rgb(14 108 128)'],
  ...['jpg', 'jpeg', 'png', 'tif', 'tiff', 'bmp', 'gif'].map((kind) => [kind, 'rgb(168 78 8)'] as const),
])
const BRAND = 'rgb(48 84 180)'

/** White text can be read on it. */
const kindColor = (kind: string | undefined): string => KIND_COLORS.get(kind ?? '') ?? BRAND

const NAMES = new Map([['pdfa', 'PDF/A']])
export const fileTypeLabel = (kind: string): string => NAMES.get(kind) ?? kind.toUpperCase()

interface KindTagProps {
  readonly kind: string
  readonly className: string
  readonly style?: CSSProperties
}

/** The name of a kind, laid over what is of it */
export const KindTag = ({ kind, className, style }: KindTagProps) => (
  <span
    className={cx(
      'absolute rounded-[2px] px-[0.3em] text-center leading-[1.4] font-bold whitespace-nowrap text-white forced-color-adjust-none',
      className,
    )}
    style={{ ...style, background: kindColor(kind) }}
  >
    {fileTypeLabel(kind)}
  </span>
)

interface KindIconProps {
  readonly kind: string
  readonly size?: number
  readonly hasCheck?: boolean
}

/** A sheet with the name of its kind; the check says that it is ready. */
export function KindIcon({ kind, size = 24, hasCheck = false }: KindIconProps) {
  return (
    <span
      className="relative inline-flex shrink-0 justify-center forced-color-adjust-none"
      style={{ width: size, height: size }}
    >
      <svg viewBox="0 0 24 24" width={size} height={size} fill="none" aria-hidden="true" className="text-fore-300">
        <path
          d="M6.5 2.5h8l5 5v12a2 2 0 0 1-2 2h-11a2 2 0 0 1-2-2v-15a2 2 0 0 1 2-2Zm8 0v5h5"
          stroke="currentColor"
          strokeWidth={size > 40 ? 0.8 : 1.3}
          strokeLinejoin="round"
        />
      </svg>
      <KindTag
        kind={kind}
        className="left-1/2 -translate-x-1/2"
        style={{ top: '46%', fontSize: Math.min(12, Math.max(7, size / 3.4)) }}
      />
      {hasCheck && (
        <span
          className={cx(
            'absolute -right-0.5 -bottom-0.5 flex size-5 items-center justify-center rounded-full bg-lime-600 text-white',
          )}
        >
          <QlIcon icon={ICON_DEFINITIONS.check} width={10} />
        </span>
      )}
    </span>
  )
}

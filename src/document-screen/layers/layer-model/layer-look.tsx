import type { ComponentProps } from 'react'
import type { LayerRecord } from '@/documents/store/layers'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'

const LAYER_COLORS = { private: '#AA5C11', public: '#3054B4' } as const

/** Tells whether others see what is drawn. */
export const layerColor = (layer: Pick<LayerRecord, 'isPrivate'> | null | undefined): string =>
  LAYER_COLORS[layer?.isPrivate ? 'private' : 'public']

interface StripesProps extends ComponentProps<'div'> {
  /** Width of a stripe and of the gap beside it, in pixels */
  readonly size?: number
}

/** Lies over what is in focus. */
export function Stripes({ size = 16, className, style, ...rest }: StripesProps) {
  const backgroundImage = `repeating-linear-gradient(135deg, rgb(0 0 0 / 0.1) 0 ${size}px, transparent 0 ${2 * size}px)`
  return (
    <div
      aria-hidden
      className={cx('pointer-events-none absolute inset-0', className)}
      style={{ backgroundImage, ...style }}
      {...rest}
    />
  )
}

interface LayerIconProps extends Omit<ComponentProps<typeof QlIcon>, 'icon' | 'width'> {
  readonly size?: number
}

export const LayerIcon = ({ size = 20, ...rest }: LayerIconProps) => (
  <QlIcon icon={ICON_DEFINITIONS.infoAlt} width={size} {...rest} />
)

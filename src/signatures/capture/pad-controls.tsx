/*
 * Offers the pen widths and the button that empties a pad, for any form that signs by hand.
 * Neither control keeps state: the owner passes the width in and learns of a new one through
 * `onValueChange`, and does the clearing itself in `onClick`.
 */
import { RadioGroup } from 'radix-ui'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { IconButton } from '@/ui/kit/button/icon-button'
import { StrokeGlyph } from '@/ui/kit/stroke-glyph'
import { cx } from '@/ui/style/class-names'

const STROKES = [2, 4, 6]
/**
 * Has to be one of `STROKES`, or no item is checked at first.
 */
export const FIRST_STROKE = 4
/**
 * Glyphs grow with their place in the list, not with the stroke: 2, 4 and 6 are shown 3.2, 6.4 and
 * 9.6 wide.
 */
const GLYPH_STEP = 3.2

interface StrokePickerProps {
  readonly value: number
  readonly onValueChange: (strokeWidth: number) => void
  readonly className?: string
}

/** How wide the pen is */
export const SignatureStrokePicker = ({ value, onValueChange, className }: StrokePickerProps) => (
  <RadioGroup.Root
    aria-label="Thickness"
    value={String(value)}
    onValueChange={(next) => onValueChange(Number(next))}
    className={cx('flex min-w-0 gap-0.5', className)}
  >
    {STROKES.map((stroke, index) => (
      <RadioGroup.Item
        key={stroke}
        value={String(stroke)}
        aria-label={`${stroke} px`}
        className="flex h-8 w-9 cursor-pointer items-center justify-center rounded-md text-fore-300 hover:text-fore-100 data-[state=checked]:bg-back-next data-[state=checked]:text-fore-100 pointer-coarse:h-10 pointer-coarse:w-11"
      >
        <StrokeGlyph width={(index + 1) * GLYPH_STEP} length={24} />
      </RadioGroup.Item>
    ))}
  </RadioGroup.Root>
)

export const ClearButton = ({ onClick }: { readonly onClick: () => void }) => (
  <IconButton label="Clear" icon={ICON_DEFINITIONS.trash} className="size-8 pointer-coarse:size-10" onClick={onClick} />
)

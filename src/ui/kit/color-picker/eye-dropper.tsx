import type { ComponentProps } from 'react'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Button } from '../button/button'
import { useColorPicker } from './color-picker-state'
import { hexToHsv } from './hsv'

declare global {
  interface Window {
    /** Offered by some browsers only */
    EyeDropper?: new () => { open: () => Promise<{ sRGBHex: string }> }
  }
}

/** Takes a colour from anywhere on the screen, where the browser can do that. */
export function ColorEyeDropper({ className, ...rest }: ComponentProps<typeof Button>) {
  const { setColor } = useColorPicker()
  const { EyeDropper } = window
  if (!EyeDropper) return null

  async function pick(Dropper: NonNullable<Window['EyeDropper']>) {
    // Escape ends it with a failure, and the colour stays.
    const picked = await new Dropper().open().catch(() => null)
    if (picked) setColor(hexToHsv(picked.sRGBHex))
  }
  return (
    <Button
      type="button"
      aria-label="Pick a color from the screen"
      shape="pill"
      variant="outline"
      size={null}
      className={cx(
        'size-[1.6rem] justify-center border-fore-500 bg-back-next text-xs hover:bg-back-next-next',
        className,
      )}
      onClick={() => void pick(EyeDropper)}
      {...rest}
    >
      <QlIcon icon={ICON_DEFINITIONS.colorPicker} />
    </Button>
  )
}
ColorEyeDropper.displayName = 'ColorEyeDropper'

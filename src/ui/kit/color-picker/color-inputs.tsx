import { type KeyboardEvent, useState } from 'react'
import { withPlainDigits } from '@/core/values/numbers'
import { isHexColor } from '@/core/values/text'
import { cx } from '../../style/class-names'
import { Input, type InputProps } from '../input/input'
import { useColorPicker } from './color-picker-state'
import { hexToHsv } from './hsv'

type TextProps = Omit<InputProps, 'value' | 'onValueChange'>

interface EditedTextProps extends TextProps {
  /** What stands in the field while nobody types */
  shown: string
  /** What typing starts from */
  initial: string
  clean: (text: string) => string
  /** Takes over a finished text; one that makes no sense is dropped, and the field shows the old value again. */
  commit: (text: string) => void
}

function EditedText({ shown, initial, clean, commit, ...rest }: EditedTextProps) {
  const [edited, setEdited] = useState<string | null>(null)
  function finish() {
    if (edited !== null) commit(edited)
    setEdited(null)
  }
  return (
    <Input
      value={edited ?? shown}
      onFocus={() => setEdited(initial)}
      onValueChange={(text) => setEdited(clean(text))}
      onBlur={finish}
      onKeyDown={(event: KeyboardEvent<HTMLInputElement>) => {
        if (event.key === 'Enter') finish()
      }}
      {...rest}
    />
  )
}

export function ColorInput({ className, ...props }: TextProps) {
  const { color, setColor } = useColorPicker()
  return (
    <EditedText
      name="color-input"
      aria-label="Color"
      shown={color}
      initial={color}
      clean={(text) => `#${text.replace(/^#/, '').slice(0, 6)}`}
      commit={(text) => {
        if (isHexColor(text)) setColor(hexToHsv(text))
      }}
      className={cx('uppercase', className)}
      {...props}
    />
  )
}
ColorInput.displayName = 'ColorInput'

export function ColorAlphaInput(props: TextProps) {
  const { alpha, setAlpha } = useColorPicker()
  if (alpha === undefined || !setAlpha) return null
  const percent = String(Math.round(alpha * 100))
  return (
    <EditedText
      name="alpha-input"
      aria-label="Opacity in percent"
      shown={`${percent}%`}
      initial={percent}
      clean={(text) =>
        withPlainDigits(text)
          .replace(',', '.')
          .replace(/[^\d.]/g, '')
          .slice(0, 5)
      }
      commit={(text) => {
        if (text && Number(text) >= 0) setAlpha(Math.min(100, Number(text)) / 100)
      }}
      {...props}
    />
  )
}
ColorAlphaInput.displayName = 'ColorAlphaInput'

import { parseHexColor, perceivedBrightness } from '@/core/values/colors'
import { QlIcon, type QlIconProps } from './ql-icon'

const LINE = 'drop-shadow(0 0 0.6px currentColor)'
const DARK = 0.3

/** An icon in a colour that the user chose. A dark one has an edge in the colour of the text: no bar swallows it. */
export function ColoredIcon({ color, ...rest }: QlIconProps & { readonly color: string | undefined }) {
  const icon = <QlIcon {...rest} style={color ? { color } : undefined} />
  if (!color?.startsWith('#') || perceivedBrightness(parseHexColor(color)) > DARK) return icon
  return (
    <span className="flex" style={{ filter: `${LINE} ${LINE}` }}>
      {icon}
    </span>
  )
}

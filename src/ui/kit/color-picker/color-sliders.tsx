import { Slider, type SliderProps } from '../slider'
import { useColorPicker } from './color-picker-state'

type OwnProps = Omit<SliderProps, 'label' | 'value' | 'onChange' | 'onCancel' | 'trackStyle'>

const RAINBOW = 'linear-gradient(to right, #FF0000, #FFFF00, #00FF00, #00FFFF, #0000FF, #FF00FF, #FF0000)'

export function ColorHue(props: OwnProps) {
  const { hue, setColor, cancel } = useColorPicker()
  return (
    <Slider
      label="Hue"
      value={hue}
      onChange={(next, isFinal) => setColor({ hue: next }, isFinal)}
      onCancel={cancel}
      max={360}
      trackStyle={{ height: 10, background: RAINBOW }}
      {...props}
    />
  )
}
ColorHue.displayName = 'ColorHue'

const CHECKERBOARD = 'repeating-conic-gradient(#808080 0 25%, #c0c0c0 0 50%) 0 0 / 8px 8px'

/** From nothing to the full colour, as a track */
export const opacityTrack = (color: string) => ({
  height: 10,
  background: `linear-gradient(to right, transparent, ${color}), ${CHECKERBOARD}`,
})

export function ColorAlpha(props: OwnProps) {
  const { alpha, setAlpha, color, cancel } = useColorPicker()
  if (alpha === undefined || !setAlpha) return null
  return (
    <Slider
      label="Opacity"
      value={Math.round(alpha * 100)}
      onChange={(next, isFinal) => setAlpha(next / 100, isFinal)}
      onCancel={cancel}
      trackStyle={opacityTrack(color)}
      {...props}
    />
  )
}
ColorAlpha.displayName = 'ColorAlpha'

import { parseHexColor, perceivedBrightness } from '@/core/values/colors'
import type { ThemeName } from '../style/style-values'
import { useThemeClass } from './theme-class'

/** Black ink can't be seen on a dark toolbar, nor white ink on a bright one. */
export function isSwallowed(color: string | undefined, theme: ThemeName): boolean {
  if (!color?.startsWith('#')) return false
  const brightness = perceivedBrightness(parseHexColor(color))
  return theme === 'dark' ? brightness < 0.25 : brightness > 0.85
}

/** For samples of what is drawn with a colour: it, or that of the text where the ground would swallow them. */
export function useSeenColor(color: string | undefined): string {
  const theme = useThemeClass()
  return !color || isSwallowed(color, theme) ? 'currentColor' : color
}

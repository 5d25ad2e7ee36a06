import { useTheme } from '../style/engine'
import type { ThemeName } from '../style/style-values'

/** The theme class for what is rendered into the application's root: it follows the place that opened it. */
export function useThemeClass(mode?: ThemeName): ThemeName {
  const theme = useTheme()
  return mode ?? theme ?? 'light'
}

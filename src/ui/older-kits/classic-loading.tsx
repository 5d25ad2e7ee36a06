/*
 * Shows that something is loading: a spinning icon, text that shimmers, a view that glows, and a
 * view that swaps its content for the spinner. The three wrappers add no animation while
 * `isLoading` is false.
 */
import type { ReactNode } from 'react'
import { LoadingLogo } from '../kit/loading'
import { View } from '../kit/view'
import { useTheme } from '../style/engine'
import type { StyleValue } from '../style/style-values'
import { ClassicIcon, type ClassicIconProps } from './classic-icon'
import './classic-loading.css'

const SPIN = { animation: 'spinAnimation 2s linear infinite' }

/** A spinning ring for screens that are styled with the style engine. */
export function ClassicLoading(props: Partial<ClassicIconProps>) {
  // The props come last, so a caller who passes `styleRight` replaces the spin; `style` leaves it
  // in place.
  return <ClassicIcon icon="loading" styleLeft="text-shade-3" styleRight={SPIN} {...props} />
}

/**
 * `styleRight` is not listed, as the text and the glowing view set it themselves after the
 * caller's props.
 */
type ViewStyleProps = { style?: StyleValue; styleLeft?: StyleValue; children?: ReactNode; [prop: string]: unknown }

function shimmer(isDark: boolean): StyleValue {
  const channels = isDark ? '255, 255, 255' : '0, 0, 0'
  // In this mask only the opacity counts: the text is faint towards both ends of the gradient and
  // solid in its middle.
  const stops = [0.2, 1, 0.2].map((opacity) => `rgba(${channels}, ${opacity})`)
  return {
    color: `rgb(${channels})`,
    animation: 'shimmerMaskAnimation 1.5s linear infinite alternate',
    maskImage: `linear-gradient(to right, ${stops.join(', ')})`,
    maskSize: '500% 100%',
    maskRepeat: 'no-repeat',
  }
}

/**
 * Unlike in the two views, loading is the default here.
 */
function LoadingText({ isLoading = true, ...rest }: ViewStyleProps & { isLoading?: boolean }) {
  const isDark = useTheme() === 'dark'
  return <View.Text {...rest} styleRight={isLoading ? shimmer(isDark) : undefined} />
}

function LoadingView({ isLoading = false, ...rest }: ViewStyleProps & { isLoading?: boolean }) {
  return (
    <View {...rest} styleRight={isLoading ? { animation: 'glowingAnimation 2s ease-in-out infinite' } : undefined} />
  )
}

/**
 * The children are taken out while it loads, so state inside them is lost.
 */
interface IconViewProps extends ViewStyleProps {
  isLoading?: boolean
  loadingStyle?: StyleValue
}

/** Swaps its content for a spinner. */
function IconView({ isLoading = false, loadingStyle, children, ...rest }: IconViewProps) {
  return (
    <View styleLeft="relative" {...rest}>
      {isLoading ? (
        <View style="absolute absolute-fill flex-center">
          <ClassicLoading style={['relative', loadingStyle]} />
        </View>
      ) : (
        children
      )}
    </View>
  )
}

ClassicLoading.Text = Object.assign(LoadingText, { displayName: 'LoadingText' })
ClassicLoading.View = LoadingView
ClassicLoading.IconView = IconView
ClassicLoading.Logo = LoadingLogo

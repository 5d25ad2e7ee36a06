import { type ComponentProps, createContext, type ReactNode, useContext, useMemo, useState } from 'react'
import { useLatestRef } from '@/core/hooks/values'
import { isSameColor } from '@/core/values/colors'
import { cx } from '../../style/class-names'
import { type Hsv, hexToHsv, hsvToHex } from './hsv'

export interface ColorPickerState extends Hsv {
  color: string
  /** Without `commit` false, the change is final. */
  setColor: (change: Partial<Hsv>, commit?: boolean) => void
  alpha: number | undefined
  /** Absent when the owner doesn't ask for the opacity */
  setAlpha: ((alpha: number, commit?: boolean) => void) | undefined
  /** Takes back what wasn't final; absent when the owner has no way for it. */
  cancel: (() => void) | undefined
}

const ColorPickerContext = createContext<ColorPickerState | null>(null)

export function useColorPicker(): ColorPickerState {
  const state = useContext(ColorPickerContext)
  if (!state) throw new Error('useColorPicker must be used within a ColorPickerProvider')
  return state
}

interface ColorPickerProviderProps {
  value?: string | null | undefined
  onValueChange?: ((color: string, commit: boolean) => void) | undefined
  alpha?: number | undefined
  onAlphaChange?: ((alpha: number, commit: boolean) => void) | undefined
  onCancel?: (() => void) | undefined
  children?: ReactNode
}

/** Grey has no hue and black no saturation either: the picker keeps what it showed before. */
function withMemory(color: Hsv, last: Hsv): Hsv {
  if (color.value === 0) return { ...last, value: 0 }
  return color.saturation === 0 ? { ...color, hue: last.hue } : color
}

function useColorMemory(value: string | null | undefined) {
  // What the picker set itself it remembers exactly: eight bits a channel would make dark colours drift.
  const [last, setLast] = useState(() => ({ text: value, hsv: hexToHsv(value) }))
  if (isSameColor(last.text, value)) return [last.hsv, setLast] as const
  const hsv = withMemory(hexToHsv(value), last.hsv)
  setLast({ text: value, hsv })
  return [hsv, setLast] as const
}

function ColorPickerProvider({
  value,
  onValueChange,
  alpha,
  onAlphaChange,
  onCancel,
  children,
}: ColorPickerProviderProps) {
  const [hsv, remember] = useColorMemory(value)
  const latest = useLatestRef({ hsv, value, onValueChange, onAlphaChange, onCancel })
  const canCancel = onCancel !== undefined
  const hasAlpha = onAlphaChange !== undefined
  const operations = useMemo(
    () => ({
      setColor(change: Partial<Hsv>, commit = true) {
        const { current } = latest
        const next = { ...current.hsv, ...change }
        const text = hsvToHex(next)
        remember({ text, hsv: next })
        if (commit || !isSameColor(text, current.value)) current.onValueChange?.(text, commit)
      },
      setAlpha: hasAlpha ? (next: number, commit = true) => latest.current.onAlphaChange?.(next, commit) : undefined,
      cancel: canCancel ? () => latest.current.onCancel?.() : undefined,
    }),
    [latest, remember, hasAlpha, canCancel],
  )
  const state = useMemo(() => ({ ...hsv, color: hsvToHex(hsv), alpha, ...operations }), [hsv, alpha, operations])
  return <ColorPickerContext value={state}>{children}</ColorPickerContext>
}

type ColorPickerRootProps = Omit<ComponentProps<'div'>, keyof ColorPickerProviderProps> & ColorPickerProviderProps

function Root({
  value,
  onValueChange,
  alpha,
  onAlphaChange,
  onCancel,
  className,
  children,
  ...rest
}: ColorPickerRootProps) {
  return (
    <ColorPickerProvider {...{ value, onValueChange, alpha, onAlphaChange, onCancel }}>
      <div className={cx('flex size-full flex-col', className)} {...rest}>
        {children}
      </div>
    </ColorPickerProvider>
  )
}

/** The parts stand in files of their own; each must stand inside a root. */
export const ColorPicker = { Root }

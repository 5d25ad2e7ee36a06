import { type ComponentProps, type ReactNode, type Ref, useEffect, useRef, useState } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useMergedRefs } from '@/core/hooks/refs'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { cx } from '@/ui/style/class-names'
import { hasEarlyTyping, takeEarlyTyping } from './early-typing'
import { useSidePanel } from './side-panel-context'

/** Until the panel has slid into its place */
const FOCUS_DELAY = 200

interface PanelSearchInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'ref'> {
  readonly value: string
  readonly onValueChange: (value: string) => void
  /** A small label at the end, such as a count */
  readonly suffix?: ReactNode
  /** Somebody has asked for the field, and not only for its panel. */
  readonly isAskedFor?: boolean
  readonly ref?: Ref<HTMLInputElement>
}

/** Filters what a panel shows. */
export function PanelSearchInput({
  value,
  onValueChange,
  suffix,
  isAskedFor = false,
  placeholder = 'Keyword search',
  className,
  children,
  ref,
  ...rest
}: PanelSearchInputProps) {
  const input = useRef<HTMLInputElement>(null)
  // Who opens a panel wants to type. Who finds it open with a document wants to read, and needs the keys for that; and on a
  // phone, the keyboard would cover the list.
  const panel = useSidePanel()
  const [isWanted] = useState(
    () =>
      hasEarlyTyping() ||
      (panel.isAskedFor &&
        (isAskedFor || (document.activeElement !== document.body && !matchMedia('(pointer: coarse)').matches))),
  )
  const write = useStableCallback(onValueChange)
  useEffect(() => {
    if (!isWanted) return
    const timer = setTimeout(() => {
      const early = takeEarlyTyping()
      input.current?.focus({ preventScroll: true })
      if (early) write(early)
      else input.current?.select()
    }, FOCUS_DELAY)
    const stop = () => clearTimeout(timer)
    // Whoever points somewhere meanwhile wants to be there: the focus would close a menu that has just opened.
    window.addEventListener('pointerdown', stop, { capture: true })
    return () => {
      stop()
      window.removeEventListener('pointerdown', stop, { capture: true })
    }
  }, [isWanted, write])
  const clear = () => onValueChange('')
  return (
    <label
      className={cx(
        'field flex h-7 min-w-0 grow cursor-text items-center gap-1.5 rounded-full border border-shade-300 px-2.5 pointer-coarse:h-control',
        'text-xs font-normal',
        className,
      )}
    >
      <QlIcon icon={ICON_DEFINITIONS.search} width={12} className="shrink-0 text-fore-200" />
      <input
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        aria-label={placeholder}
        onKeyDown={(event) => {
          if (event.key !== 'Escape') return
          event.preventDefault()
          event.stopPropagation()
          clear()
        }}
        {...rest}
        ref={useMergedRefs(input, ref)}
        value={value}
        onChange={(event) => onValueChange(event.currentTarget.value)}
        className="h-full w-0 min-w-0 flex-1 bg-transparent text-fore-100 outline-none"
      />
      {children}
      {suffix && <span className="shrink-0 rounded-full bg-back-300 px-1.5 text-2xs tabular-nums">{suffix}</span>}
      {value !== '' && (
        <button
          type="button"
          aria-label="Clear"
          className="-mr-1 grid size-4 shrink-0 place-items-center rounded-full bg-back-300 pointer-coarse:size-6"
          onClick={clear}
        >
          <QlIcon icon={ICON_DEFINITIONS.close} width={7} />
        </button>
      )}
    </label>
  )
}

/*
 * Connects options, at any depth, with the select around them. The select provides one lasting
 * channel; each option asks it whether its value is the chosen one, takes its label from it and
 * picks through it. After a change of value an effect tells the subscribed options to ask again,
 * without which those not drawn anew would keep their old mark.
 */
import {
  createContext,
  createElement,
  type ElementType,
  type ReactNode,
  useCallback,
  useContext,
  useEffect,
  useState,
  useSyncExternalStore,
} from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { useLatestRef } from '@/core/hooks/values'
import { Listeners } from '@/core/messaging/listeners'
import { ClassicButton } from '../button/classic-button'

/** What the options of a select ask of it. The object stays, so a new value draws only the options that it concerns. */
interface SelectChannel {
  getValue: () => unknown
  labelOf: (value: unknown) => ReactNode
  pick: (value: unknown) => void
  subscribe: (listener: () => void) => () => void
}

const SelectContext = createContext<SelectChannel | null>(null)
export const SelectProvider = SelectContext.Provider

export function useSelectChannel(value: unknown, labelOf: SelectChannel['labelOf'], pick: SelectChannel['pick']) {
  // The channel is made once, so its functions read through this ref; closing over the value
  // itself would keep the first one for good.
  const latest = useLatestRef({ value, labelOf })
  const stablePick = useStableCallback(pick)
  const [listeners] = useState(() => new Listeners())
  const [channel] = useState<SelectChannel>(() => ({
    getValue: () => latest.current.value,
    labelOf: (option) => latest.current.labelOf(option),
    pick: stablePick,
    subscribe: listeners.add,
  }))
  // biome-ignore lint/correctness/useExhaustiveDependencies: a new value is what they wait for.
  useEffect(() => listeners.trigger(), [listeners, value])
  return channel
}

/**
 * Stands in for a subscription outside of a select, where the hook must still run. Being one
 * constant function, it does not make React subscribe again.
 */
const neverChanges = () => () => undefined

interface BaseOptionProps {
  isActive?: boolean | undefined
  children?: ReactNode
  [prop: string]: unknown
}

function BaseOption({ isActive, children, ...rest }: BaseOptionProps) {
  return (
    <ClassicButton {...rest} style="flex items-center w-full text-left">
      <span style={{ flexGrow: 1 }}>{children}</span>
      {isActive && <span style={{ marginLeft: 4 }}>✓</span>}
    </ClassicButton>
  )
}

type OptionContent = ReactNode | ((select: { onValueChange: (value: unknown) => void }) => ReactNode)

export interface SelectOptionProps {
  value?: unknown
  isActive?: boolean | undefined
  component?: ElementType | undefined
  /** What `component` draws itself with */
  innerComponent?: ElementType | undefined
  children?: OptionContent
  [prop: string]: unknown
}

/** One thing to choose, anywhere inside a select. */
export function SelectOption({
  value,
  isActive = false,
  component = BaseOption,
  innerComponent,
  children,
  ...rest
}: SelectOptionProps) {
  const select = useContext(SelectContext)
  // The answer is a boolean, so a change from 1 to 2 redraws only the options whose answer flips.
  // An option without a value is not marked when the select has none either.
  const isChosen = useCallback(() => value !== undefined && select?.getValue() === value, [select, value])
  // The hook stands before the ||, so isActive cannot skip it.
  const isShownActive = useSyncExternalStore(select?.subscribe ?? neverChanges, isChosen) || isActive
  const onValueChange = (picked: unknown) => select?.pick(picked)
  // Without children, an option of value 2 shows what the select's labelOf gives for 2.
  const content = typeof children === 'function' ? children({ onValueChange }) : (children ?? select?.labelOf(value))
  return createElement(
    component,
    {
      role: 'option',
      'aria-selected': isShownActive,
      ...rest,
      ...(innerComponent && { component: innerComponent }),
      isActive: isShownActive,
      // Replaces an onPress from the caller. Without a value a press picks nothing, though
      // children given as a function can still pick.
      onPress: () => {
        if (value !== undefined) onValueChange(value)
      },
    },
    content,
  )
}
SelectOption.displayName = 'Option'

import { type ChangeEvent, type ComponentProps, type ComponentType, type ReactNode, useEffect, useRef } from 'react'
import { useStableCallback } from '@/core/hooks/callbacks'
import { clamp } from '@/core/values/numbers'
import { ICON_DEFINITIONS, type IconDefinition } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Button, type ButtonProps } from '../button/button'
import { typeNumber } from './typed-number'

interface SteppedValue {
  target: { name?: string; value: number }
}

interface LayoutProps {
  input: ReactNode
  canDecrement: boolean
  canIncrement: boolean
  /** Adds so many steps. */
  step: (count: number) => void
  repeatMs: number | undefined
  disabled?: boolean
  buttonClassName?: string
}

export interface NumberInputProps
  extends Omit<ComponentProps<'input'>, 'value' | 'step' | 'min' | 'max' | 'onChange' | 'type'> {
  value?: number | string
  step?: number
  min?: number
  max?: number
  /** Typed changes come as events, stepped ones as an object with the same target. */
  onChange?: (change: ChangeEvent<HTMLInputElement> | SteppedValue) => void
  onValueChange?: (value: string | number) => void
  intervalLength?: number
  loopButtonPress?: boolean
  prepend?: ReactNode
  error?: unknown
  divProps?: ButtonProps
  buttonClassName?: string
  Component?: ComponentType<LayoutProps>
}

const decimalsOf = (value: number) => String(value).split('.')[1]?.length ?? 0

interface StepButtonProps extends ButtonProps {
  onStep: () => void
  /** While the button is held, it steps again after so many milliseconds. */
  repeatMs: number | undefined
}

function ButtonWithOnHold({ onStep, repeatMs, disabled, ...rest }: StepButtonProps) {
  const step = useStableCallback(onStep)
  const timer = useRef<ReturnType<typeof setInterval>>(undefined)
  const stop = () => clearInterval(timer.current)
  // A disabled button never hears that the pointer has left it.
  useEffect(() => {
    if (disabled) clearInterval(timer.current)
    return () => clearInterval(timer.current)
  }, [disabled])
  return (
    <Button
      type="button"
      disabled={disabled}
      onPointerDown={(event) => {
        if (event.button !== 0 || disabled) return
        step()
        stop()
        if (repeatMs) timer.current = setInterval(step, repeatMs)
      }}
      onPointerUp={stop}
      onPointerLeave={stop}
      onPointerCancel={stop}
      // Keys and assistive technology click without a pointer.
      onClick={(event) => {
        if (event.detail === 0) step()
      }}
      {...rest}
    />
  )
}

function SmallStepButton({ icon, turned, ...rest }: StepButtonProps & { icon: IconDefinition; turned?: boolean }) {
  return (
    <ButtonWithOnHold size={null} tight className="text-fore-200 flex-1 px-1.5 text-[0.5rem]" {...rest}>
      <QlIcon icon={icon} className={turned ? 'rotate-180' : undefined} />
    </ButtonWithOnHold>
  )
}

function StackedLayout({ input, canDecrement, canIncrement, step, repeatMs, disabled }: LayoutProps) {
  const down = ICON_DEFINITIONS.chevronDown
  return (
    <>
      {input}
      <div className="flex flex-col self-stretch">
        <SmallStepButton
          aria-label="Increase"
          icon={down}
          turned
          disabled={disabled || !canIncrement}
          onStep={() => step(1)}
          repeatMs={repeatMs}
        />
        <SmallStepButton
          aria-label="Decrease"
          icon={down}
          disabled={disabled || !canDecrement}
          onStep={() => step(-1)}
          repeatMs={repeatMs}
        />
      </div>
    </>
  )
}

function SideBySideLayout({
  input,
  canDecrement,
  canIncrement,
  step,
  repeatMs,
  disabled,
  buttonClassName,
}: LayoutProps) {
  const className = cx(buttonClassName, '!min-h-0 !p-1 text-[0.75em]')
  return (
    <div className="flex items-center gap-2">
      <ButtonWithOnHold
        aria-label="Decrease"
        primary
        plain
        className={className}
        disabled={disabled || !canDecrement}
        onStep={() => step(-1)}
        repeatMs={repeatMs}
      >
        <QlIcon icon={ICON_DEFINITIONS.minus} />
      </ButtonWithOnHold>
      {input}
      <ButtonWithOnHold
        aria-label="Increase"
        primary
        plain
        className={className}
        disabled={disabled || !canIncrement}
        onStep={() => step(1)}
        repeatMs={repeatMs}
      >
        <QlIcon icon={ICON_DEFINITIONS.plus} />
      </ButtonWithOnHold>
    </div>
  )
}

export function NumberInput({
  value,
  step = 1,
  min = Number.NEGATIVE_INFINITY,
  max = Number.POSITIVE_INFINITY,
  name,
  onChange,
  onValueChange,
  intervalLength = 150,
  loopButtonPress = true,
  prepend,
  error,
  divProps,
  className,
  buttonClassName,
  disabled,
  Component = StackedLayout,
  ...rest
}: NumberInputProps) {
  const current = Number(value ?? 0) || 0
  const addSteps = (count: number) => {
    // Written with the step's decimals, or 0.1 and 0.2 would make 0.30000000000000004.
    const next = clamp(Number((current + count * step).toFixed(decimalsOf(step))), min, max)
    onValueChange?.(next)
    onChange?.({ target: { name, value: next } })
  }
  const finite = (bound: number) => (Number.isFinite(bound) ? bound : undefined)
  const input = (
    <input
      {...rest}
      type="number"
      name={name}
      value={value}
      step={step}
      min={finite(min)}
      max={finite(max)}
      disabled={disabled}
      aria-invalid={error ? true : undefined}
      onBeforeInput={typeNumber}
      onChange={(event) => {
        onValueChange?.(event.target.value)
        onChange?.(event)
      }}
      className={cx(
        'without-input-arrows text-fore-100 min-w-0 self-stretch bg-transparent px-2 tabular-nums outline-none',
        Component === SideBySideLayout ? 'w-14 text-center' : 'w-20',
        className,
      )}
    />
  )
  return (
    <Button
      as="div"
      tight
      outline
      ghost
      size="sm"
      color={error ? 'danger' : undefined}
      disabled={disabled}
      {...divProps}
      className={cx('field cursor-text font-normal hover:bg-back', divProps?.className, 'w-fit gap-2 !px-0 !py-0')}
    >
      {prepend}
      <Component
        input={input}
        canDecrement={current > min}
        canIncrement={current < max}
        step={addSteps}
        repeatMs={loopButtonPress ? intervalLength : undefined}
        disabled={disabled}
        buttonClassName={buttonClassName}
      />
    </Button>
  )
}

/** The number between a minus and a plus. */
export function PlusMinusInput({ divProps, ...props }: Omit<NumberInputProps, 'Component'>) {
  return (
    <NumberInput
      {...props}
      Component={SideBySideLayout}
      divProps={{ ...divProps, className: cx('border-none', divProps?.className) }}
    />
  )
}

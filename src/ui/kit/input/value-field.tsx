import { type ComponentProps, type KeyboardEvent, useId, useRef, useState } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { writeNumber } from '@/core/values/numbers'
import { cx } from '../../style/class-names'
import { leaveField } from '../dialog/dialog-focus'
import { Popover } from '../popover'
import { useTypedText } from './typed-text'

export interface ValueFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange'> {
  label: string
  /** What stands in it while nobody types */
  text: string
  /** In what the value is told; stands behind it. */
  unit?: string
  /** Nothing for a text that makes no sense: then the old one comes back. */
  parse: (text: string) => number | undefined
  onChange: (value: number) => void
  /** Offered below while the field has the focus */
  options?: readonly number[]
}

interface ValueOptionsProps {
  /** Of the list box, for a field that names the option it has come to */
  listId?: string
  options: readonly number[]
  isChosen: (option: number) => boolean
  unit?: string
  onChoose: (option: number) => void
}

const reveal = (option: HTMLElement | null) => option?.scrollIntoView({ block: 'nearest' })

/** The numbers below a field, for a list box */
export const ValueOptions = ({ listId, options, isChosen, unit, onChoose }: ValueOptionsProps) =>
  options.map((option) => (
    <button
      key={option}
      ref={isChosen(option) ? reveal : null}
      id={listId && `${listId}-${option}`}
      type="button"
      role="option"
      aria-selected={isChosen(option)}
      className={cx(
        'flex h-control w-full cursor-pointer items-center justify-end rounded-sm px-2 text-xs whitespace-nowrap tabular-nums',
        'hover:bg-back-next aria-selected:bg-back-next-next aria-selected:font-semibold',
      )}
      // The field keeps the focus, so that it doesn't write what was typed.
      onPointerDown={(event) => event.preventDefault()}
      onClick={() => onChoose(option)}
    >
      {writeNumber(option)} {unit}
    </button>
  ))

/** A number to type, or to take from a list. A field that nobody touches changes nothing. */
export function ValueField({
  label,
  text,
  unit = '',
  parse,
  onChange,
  options = [],
  className,
  disabled,
  onFocus,
  onKeyDown,
  ref,
  ...rest
}: ValueFieldProps) {
  const { typed, type, forget, commit } = useTypedText((next) => {
    const value = next === text ? undefined : parse(next)
    if (value !== undefined) onChange(value)
  })
  const [isOpen, setIsOpen] = useState(false)
  const input = useRef<HTMLInputElement>(null)
  const listId = useId()

  function show(next: boolean) {
    if (options.length > 0) setIsOpen(next)
  }
  const current = parse(typed ?? text) ?? Number.NaN
  /** The next number of the list stands in the field as if it had been typed. */
  function walk(step: 1 | -1) {
    const next =
      step > 0 ? options.find((option) => !(option <= current)) : options.findLast((option) => !(option >= current))
    if (next !== undefined) type(writeNumber(next))
    show(true)
  }
  function handleKey(event: KeyboardEvent<HTMLInputElement>) {
    if (options.length > 0 && (event.key === 'ArrowDown' || event.key === 'ArrowUp')) {
      event.preventDefault()
      walk(event.key === 'ArrowDown' ? 1 : -1)
    }
    if (event.key === 'Enter') {
      commit()
      show(false)
    }
    if (event.key !== 'Escape') return
    forget()
    show(false)
    leaveField(event.currentTarget)
  }
  return (
    <Popover.Root open={isOpen} onOpenChange={show}>
      <Popover.Anchor asChild>
        <label
          data-takes-escape
          className={cx(
            'flex h-6 w-15 shrink-0 cursor-text items-center rounded-md border border-fore-400 px-1.5 text-xs tabular-nums',
            'hover:border-fore-300 focus-within:border-primary-500 pointer-coarse:h-control',
            disabled && 'pointer-events-none opacity-40',
            className,
          )}
        >
          <input
            ref={useMergedRefs(input, ref)}
            aria-label={label}
            {...(options.length > 0 && {
              role: 'combobox',
              'aria-expanded': isOpen,
              'aria-controls': isOpen ? listId : undefined,
              'aria-activedescendant': isOpen ? `${listId}-${current}` : undefined,
            })}
            inputMode="decimal"
            autoComplete="off"
            disabled={disabled}
            value={typed ?? text}
            className="w-0 min-w-0 flex-1 bg-transparent text-right outline-none"
            onFocus={(event) => {
              event.currentTarget.select()
              show(true)
              onFocus?.(event)
            }}
            onClick={() => show(true)}
            onChange={({ currentTarget }) => type(currentTarget.value)}
            onBlur={commit}
            onKeyDown={(event) => {
              handleKey(event)
              onKeyDown?.(event)
            }}
            {...rest}
            type="text"
          />
          {unit && text && <span className="ml-0.5 text-fore-200">{unit}</span>}
        </label>
      </Popover.Anchor>
      <Popover.Content
        id={listId}
        role="listbox"
        aria-label={label}
        className="max-h-72 w-20 p-1"
        // The typing goes on.
        onOpenAutoFocus={(event) => event.preventDefault()}
        onCloseAutoFocus={(event) => event.preventDefault()}
        onInteractOutside={(event) => {
          if (event.target instanceof Node && input.current?.parentElement?.contains(event.target)) {
            event.preventDefault()
          }
        }}
      >
        <ValueOptions
          listId={listId}
          options={options}
          isChosen={(option) => option === current}
          unit={unit}
          onChoose={(option) => {
            forget()
            onChange(option)
            show(false)
          }}
        />
      </Popover.Content>
    </Popover.Root>
  )
}
ValueField.displayName = 'ValueField'

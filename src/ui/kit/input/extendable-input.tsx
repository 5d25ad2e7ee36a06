import { type ComponentProps, type KeyboardEvent, type ReactNode, type Ref, useRef } from 'react'
import { useMergedRefs } from '@/core/hooks/refs'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Button, type ButtonProps } from '../button/button'
import { type AutoFocus, useAutoFocus } from './auto-focus'
import { type ChangeHandlers, changeHandler } from './change'

interface NativeProps extends Omit<ComponentProps<'input'>, 'onChange' | 'autoFocus' | 'ref'>, ChangeHandlers {
  error?: unknown
  autoFocus?: AutoFocus
}

export interface ExtendableInputProps extends Omit<ButtonProps, 'onChange'> {
  inputRef?: Ref<HTMLInputElement>
  /** Content before and after the text. */
  prepend?: ReactNode
  append?: ReactNode
  showClearButton?: boolean
  onClear?: () => void
  inputProps?: NativeProps
  inputClassName?: string
}

export function ExtendableInput({
  inputRef,
  prepend,
  append,
  showClearButton = false,
  onClear,
  size = 'sm',
  color,
  inputProps: { onChange, onValueChange, error, autoFocus, className: ownClassName, ...inputProps } = {},
  inputClassName,
  className,
  ...rest
}: ExtendableInputProps) {
  const input = useRef<HTMLInputElement>(null)
  useAutoFocus(input, autoFocus)
  const clear = () => {
    if (input.current) input.current.value = ''
    // The button may go with the text, and the focus with it.
    input.current?.focus()
    onClear?.()
  }
  function clearByKey(event: KeyboardEvent<HTMLInputElement>) {
    inputProps.onKeyDown?.(event)
    if (event.key !== 'Escape' || !showClearButton || event.defaultPrevented) return
    event.preventDefault()
    clear()
  }
  return (
    <Button
      as="label"
      data-takes-escape={showClearButton || undefined}
      tight
      outline
      ghost
      size={size}
      color={error ? 'danger' : color}
      className={cx('field flex items-center gap-2 border cursor-text font-normal hover:bg-back', className)}
      {...rest}
    >
      {prepend}
      <input
        {...inputProps}
        onKeyDown={clearByKey}
        ref={useMergedRefs(input, inputRef)}
        aria-invalid={error ? true : undefined}
        onChange={changeHandler({ onChange, onValueChange })}
        className={cx(
          'text-fore-100 h-full min-w-0 flex-grow bg-transparent text-sm outline-none',
          inputClassName,
          ownClassName,
        )}
      />
      {append}
      {showClearButton && (
        <Button aria-label="Clear" size="xs" className="!min-h-0 h-auto items-center !p-0" onClick={clear}>
          <QlIcon icon={ICON_DEFINITIONS.close} width="0.85em" className="text-fore-400" />
        </Button>
      )}
    </Button>
  )
}

interface SearchInputProps
  extends Omit<ExtendableInputProps, 'value' | 'placeholder' | 'type' | 'autoFocus' | 'name'>,
    Pick<NativeProps, 'value' | 'placeholder' | 'type' | 'autoFocus' | 'name' | 'onChange' | 'onValueChange'> {}

export function SearchInput({
  prepend = <QlIcon icon={ICON_DEFINITIONS.search} width="0.9em" className="shrink-0 text-fore-200" />,
  className,
  value,
  placeholder,
  onChange,
  onValueChange,
  type,
  autoFocus,
  name,
  disabled,
  inputProps,
  ...rest
}: SearchInputProps) {
  const own = { value, placeholder, onChange, onValueChange, type, autoFocus, name, disabled }
  return (
    <ExtendableInput
      {...rest}
      disabled={disabled}
      prepend={prepend}
      shape="pill"
      className={cx('!px-2.5 !py-1', className)}
      inputProps={{ 'aria-label': placeholder || 'Search', ...own, ...inputProps }}
    />
  )
}
SearchInput.displayName = 'SearchInput'

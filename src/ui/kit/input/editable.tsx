import {
  type ChangeEvent,
  type ComponentProps,
  type ElementType,
  type FocusEvent,
  type KeyboardEvent,
  type Ref,
  useEffect,
  useRef,
  useState,
} from 'react'
import { defineShortcut, matchesShortcut, SUBMIT_SHORTCUT } from '@/core/keyboard/keys'
import { ICON_DEFINITIONS } from '../../icons/icon-definitions'
import { QlIcon } from '../../icons/ql-icon'
import { cx } from '../../style/class-names'
import { Button, type ButtonProps } from '../button/button'
import { InteractiveInput } from '../button/interactive'
import { Ellipsis } from '../ellipsis'
import { type ChangeHandlers, changeHandler } from './change'

const CONFIRM_SHORTCUTS = [defineShortcut('enter'), SUBMIT_SHORTCUT]
const DISMISS_SHORTCUT = defineShortcut('escape')

type Editor = HTMLInputElement

export interface EditableProps
  extends ChangeHandlers,
    Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'size' | 'ref'> {
  value?: string
  onConfirm?: (text: string) => void
  onCancel?: (text: string) => void
  /** Stands in for an empty value. */
  triggerPlaceholder?: string
  triggerClassName?: string
  containerClassName?: string
  rows?: number
  /** At most so many columns. */
  maxSize?: number
  size?: ButtonProps['size']
  Component?: ElementType
}

interface ClosedEditorProps extends Pick<ButtonProps, 'size' | 'className' | 'onFocus' | 'children'> {
  readonly ref: Ref<HTMLButtonElement>
  readonly onOpen: () => void
}

/** The text while nobody edits it */
const ClosedEditor = ({ className, onOpen, children, ...rest }: ClosedEditorProps) => (
  <Button
    as="div"
    role="button"
    tabIndex={0}
    className={cx('!border-none', className)}
    onClick={onOpen}
    onKeyDown={(event) => {
      if (event.key !== 'Enter' && event.key !== ' ') return
      event.preventDefault()
      onOpen()
    }}
    {...rest}
  >
    <QlIcon icon={ICON_DEFINITIONS.editAlt} width="0.9em" className="text-ink-400 shrink-0" />
    {children}
  </Button>
)

/** Whether it is being edited, and where the focus goes when that changes */
function useOpenEditor() {
  const [isEditing, setEditing] = useState(false)
  const editor = useRef<Editor>(null)
  const trigger = useRef<HTMLButtonElement>(null)
  // After a key the focus goes back to the text, which must not open the editor again.
  const isReturning = useRef(false)
  // Leaving the editor by a key takes the focus from it: that must not answer a second time.
  const isDone = useRef(false)

  useEffect(() => {
    if (isReturning.current) trigger.current?.focus()
    isReturning.current = false
    if (!isEditing || !editor.current) return
    isDone.current = false
    editor.current.focus()
    editor.current.setSelectionRange(editor.current.value.length, editor.current.value.length)
  }, [isEditing])

  const finish = (answer: ((text: string) => void) | undefined, text: string) => {
    if (isDone.current) return
    isDone.current = true
    setEditing(false)
    answer?.(text)
  }
  return { isEditing, setEditing, editor, trigger, isReturning, finish }
}

/** A text that becomes an editor on click. The caller keeps the value; Escape restores nothing by itself. */
export function Editable({
  value = '',
  onValueChange,
  onChange,
  onConfirm,
  onCancel,
  onFocus,
  onBlur,
  onKeyDown,
  triggerPlaceholder,
  triggerClassName,
  containerClassName,
  className,
  rows = 1,
  maxSize = Number.POSITIVE_INFINITY,
  size,
  Component = InteractiveInput,
  ...rest
}: EditableProps) {
  const { isEditing, setEditing, editor, trigger, isReturning, finish } = useOpenEditor()
  if (!isEditing) {
    return (
      <ClosedEditor
        ref={trigger}
        size={size}
        className={triggerClassName}
        onOpen={() => setEditing(true)}
        onFocus={(event) => {
          if (isReturning.current) return
          onFocus?.(event as unknown as FocusEvent<Editor>)
          setEditing(true)
        }}
      >
        <Ellipsis className={className}>{value || triggerPlaceholder}</Ellipsis>
      </ClosedEditor>
    )
  }

  const columns = Math.min(Math.max(value.length, 2), maxSize)
  const handleKey = (event: KeyboardEvent<Editor>) => {
    const text = event.currentTarget.value
    const answer = CONFIRM_SHORTCUTS.some((shortcut) => matchesShortcut(event, shortcut))
      ? onConfirm
      : matchesShortcut(event, DISMISS_SHORTCUT)
        ? onCancel
        : null
    if (answer === null) {
      onKeyDown?.(event)
      return
    }
    event.preventDefault()
    isReturning.current = true
    finish(answer, text)
  }
  return (
    <div
      data-takes-escape
      className={cx('border-fore-400 flex w-full overflow-hidden rounded-md border', containerClassName)}
    >
      <Component
        {...rest}
        ref={editor}
        value={value}
        rows={rows}
        cols={columns}
        elementSize={columns}
        size={size}
        style={{ resize: 'none', width: 'calc(100% - 30px)', ...rest.style }}
        className={cx('border-none', className)}
        onChange={changeHandler({ onValueChange, onChange }) as (event: ChangeEvent<Editor>) => void}
        onKeyDown={handleKey}
        onBlur={(event: FocusEvent<Editor>) => {
          onBlur?.(event)
          finish(onConfirm, event.currentTarget.value)
        }}
      />
      <Button
        aria-label="Confirm"
        // Enter does the same, and Tab must lead on: leaving the editor takes this button away.
        tabIndex={-1}
        size="xs"
        color="primary"
        className="h-auto w-[30px] justify-center"
        // The press must not take the focus from the editor first.
        onMouseDown={(event) => event.preventDefault()}
        onClick={() => finish(onConfirm, value)}
      >
        <QlIcon icon={ICON_DEFINITIONS.check} />
      </Button>
    </div>
  )
}

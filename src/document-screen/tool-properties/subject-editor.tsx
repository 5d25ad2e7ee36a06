/*
 * Edits the subject of markups in a small popover with a text field, "Cancel" and "Save".
 * `SubjectField` shows the current subject as a button that opens it; `SubjectPopover` can also
 * hang on an invisible anchor and be opened by its owner. The typed text lives in `SubjectForm`
 * and reaches `onUpdate` through `save`, which both Enter and the button call. Closing in another
 * way just sets the open state and reports nothing.
 */
import { type ComponentProps, type CSSProperties, type ReactNode, useRef } from 'react'
import { useControllableState } from '@/core/hooks/state'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button, type ButtonProps } from '@/ui/kit/button/button'
import { Input } from '@/ui/kit/input/input'
import { useWrittenText } from '@/ui/kit/input/typed-text'
import { Popover } from '@/ui/kit/popover'
import { Field } from '@/ui/kit/property-panel'
import { translate } from '@/ui/messages/lookup'
import { cx } from '@/ui/style/class-names'

/**
 * Applied as the field's `maxLength`, which limits what a user types. It doesn't shorten a longer
 * subject that is passed in.
 */
const MAX_SUBJECT_LENGTH = 250

interface SubjectPopoverProps extends Omit<ComponentProps<typeof Popover.Content>, 'children'> {
  readonly value: string
  readonly placeholder?: string | undefined
  readonly label?: string
  /** Called with a text that differs from what was there before */
  readonly onUpdate: (subject: string, before: string) => void
  /** What opens the editor. Without it, the owner does. */
  readonly children?: ReactNode
  /**
   * For an owner that controls the popover, together with `onOpenChange`. An owner that gives no
   * `children` needs it, as the anchor ignores the pointer and can't open anything.
   */
  readonly open?: boolean
  readonly onOpenChange?: (isOpen: boolean) => void
  /** Where an editor stands that its owner opens */
  readonly anchorClassName?: string
  readonly anchorStyle?: CSSProperties
}

/** Names what markups are about. Whatever closes it but "Save" leaves the text as it was. */
export function SubjectPopover({
  value,
  placeholder = translate('canvas.subject.placeholder'),
  label = translate('canvas.subject.label'),
  side = 'top',
  sideOffset = 8,
  onUpdate,
  children,
  open,
  onOpenChange,
  anchorClassName,
  anchorStyle,
  className,
  ...rest
}: SubjectPopoverProps) {
  // One pair for both ways of use. The trigger, a press outside and the form's `close` all go
  // through `setIsOpen`, so an owner hears of each through `onOpenChange`. Undefined counts as
  // closed.
  const [isOpen = false, setIsOpen] = useControllableState(onOpenChange, open)
  return (
    <Popover.Root open={isOpen} onOpenChange={setIsOpen}>
      {children ? (
        <Popover.Trigger asChild>{children}</Popover.Trigger>
      ) : (
        <Popover.Anchor className={cx('pointer-events-none absolute', anchorClassName)} style={anchorStyle} />
      )}
      <Popover.Content
        side={side}
        sideOffset={sideOffset}
        className={cx('w-70 p-3', className)}
        // The field takes the focus itself, with its text selected.
        onOpenAutoFocus={(event) => event.preventDefault()}
        {...rest}
      >
        <SubjectForm
          value={value}
          label={label}
          placeholder={placeholder}
          onUpdate={onUpdate}
          close={() => setIsOpen(false)}
        />
        <Popover.Arrow />
      </Popover.Content>
    </Popover.Root>
  )
}

interface SubjectFormProps extends Pick<SubjectPopoverProps, 'value' | 'onUpdate'> {
  readonly label: string
  readonly placeholder: string
  readonly close: () => void
}

/**
 * Holds the draft apart from the popover, so nothing outside changes while the user types.
 */
function SubjectForm({ value, label, placeholder, onUpdate, close }: SubjectFormProps) {
  const { text, write, written } = useWrittenText(value)
  // Remembers that the text was selected once. A ref is used because changing it must not render
  // again.
  const hasSelected = useRef(false)
  // `written` is empty when there is nothing to report; then `onUpdate` isn't called, but the
  // editor closes all the same.
  function save() {
    if (written) onUpdate(written.text, written.before)
    close()
  }
  return (
    <div className="flex flex-col gap-3">
      <Field label={label}>
        <Input
          ref={(field: HTMLInputElement | null) => {
            // This ref callback is a new function on each render, so React calls it again after
            // every keystroke, first with null and then with the field. Without the flag the whole
            // text would be selected each time, and the next letter would replace it.
            if (!field || hasSelected.current) return
            hasSelected.current = true
            field.select()
          }}
          size="sm"
          aria-label={label}
          maxLength={MAX_SUBJECT_LENGTH}
          placeholder={placeholder}
          value={text}
          onValueChange={write}
          onKeyDown={(event) => {
            // While an input method is composing, as for Japanese, Enter accepts the suggested
            // characters and must not save.
            if (event.key !== 'Enter' || event.nativeEvent.isComposing) return
            event.preventDefault()
            // Keeps this Enter from key handlers further up, which could take it for a command of
            // their own.
            event.stopPropagation()
            save()
          }}
        />
      </Field>
      <div className="flex justify-end gap-2">
        <Button size="sm" onClick={close}>
          {translate('actions.cancel')}
        </Button>
        <Button size="sm" primary onClick={save}>
          {translate('actions.save')}
        </Button>
      </div>
    </div>
  )
}

/**
 * `rest` has to reach the button: with `asChild`, the popover's trigger passes its press handler
 * and state as props to this component.
 */
function SubjectButton({ children, className, ...rest }: ButtonProps) {
  return (
    <Button
      size={null}
      className={cx(
        'max-w-full items-center gap-1.5 rounded-sm px-1 text-left text-xs text-fore-200 pointer-coarse:min-h-8',
        className,
      )}
      {...rest}
    >
      <span className="truncate">{children}</span>
      <QlIcon icon={ICON_DEFINITIONS.edit} width={10} className="shrink-0 text-fore-300" />
    </Button>
  )
}

/**
 * `children` is left out because the field brings its own button. `prefix` is left out because it
 * is also an HTML attribute, and here it means text on the button.
 */
interface SubjectFieldProps extends Omit<SubjectPopoverProps, 'children' | 'prefix'> {
  /** Shown where there is no subject */
  readonly fallback?: string | undefined
  /** Says what the text is, where it might be taken for something else. */
  readonly prefix?: string
  readonly buttonClassName?: string
}

/**
 * The chain uses `||`, so an empty subject counts as none: with value "", fallback "Pen" and
 * prefix "Subject: " the button reads "Subject: Pen". The fallback is just shown; the editor still
 * opens with an empty field.
 */
export function SubjectField({ fallback, prefix, buttonClassName, ...popover }: SubjectFieldProps) {
  const { value, placeholder = translate('canvas.subject.placeholder') } = popover
  return (
    <SubjectPopover {...popover}>
      <SubjectButton className={buttonClassName}>
        {prefix}
        {value || fallback || placeholder}
      </SubjectButton>
    </SubjectPopover>
  )
}

import {
  type ComponentProps,
  createContext,
  type KeyboardEvent,
  type ReactNode,
  use,
  useId,
  useMemo,
  useState,
} from 'react'
import { isPlainObject } from '@/core/values/records'
import { ICON_DEFINITIONS } from '../icons/icon-definitions'
import { QlIcon } from '../icons/ql-icon'
import { cx } from '../style/class-names'

// The frames of every property editor: of the tool in hand, and of the selection.

/** The frame of a whole panel. It cuts nothing off: rings lie around what is chosen. */
export const PropertyPanelBase = ({ className, ...rest }: ComponentProps<'div'>) => (
  <div {...rest} className={cx('flex min-w-0 flex-auto flex-col gap-3', className)} />
)

// ---- fields ----

interface FieldProps extends ComponentProps<'fieldset'> {
  readonly label?: ReactNode
  /** At the right end of the label's line */
  readonly actions?: ReactNode
  readonly labelClassName?: string
}

const textOnly = (label: ReactNode) => (typeof label === 'string' ? label : undefined)

/** A control with its name above */
export function Field({ label, actions, labelClassName, className, children, ...rest }: FieldProps) {
  const labelId = useId()
  return (
    <fieldset
      aria-labelledby={labelId}
      data-field={textOnly(label)}
      className={cx('m-0 flex min-w-0 flex-col gap-1.5 border-0 p-0', className)}
      {...rest}
    >
      {(label || actions) && (
        // Where both don't fit, the actions go below: words stay whole.
        <div className="flex min-h-5 flex-wrap items-center justify-end gap-x-2">
          <span id={labelId} className={cx('min-w-min flex-1 text-xs wrap-break-word text-fore-200', labelClassName)}>
            {label}
          </span>
          {actions}
        </div>
      )}
      {children}
    </fieldset>
  )
}

// ---- sections ----

export type SectionKey = readonly string[]

/** Open sections by the parts of their keys: { ink: { smartInking: true } } */
export type SectionSettings = { readonly [part: string]: SectionSettings | boolean }

interface SectionOwner {
  readonly settings?: SectionSettings | undefined
  readonly updateSettings?: ((key: SectionKey, isOpen: boolean) => void) | undefined
  /** No section can be closed. */
  readonly isExpanded?: boolean | undefined
  /** For sections that nobody has opened or closed yet */
  readonly isOpen?: boolean | undefined
}

const SectionOwnerContext = createContext<SectionOwner>({})

/** Remembers which sections are open. */
export function SectionSettingsProvider({
  settings,
  updateSettings,
  isExpanded,
  isOpen,
  children,
}: SectionOwner & { readonly children: ReactNode }) {
  const owner = useMemo(
    () => ({ settings, updateSettings, isExpanded, isOpen }),
    [settings, updateSettings, isExpanded, isOpen],
  )
  return <SectionOwnerContext value={owner}>{children}</SectionOwnerContext>
}

type Layout = 'panel' | 'popover'
const LayoutContext = createContext<Layout>('panel')

/** Whether properties stand in a side panel, or in the small popover of a button */
export const PropertyLayout = ({ variant, children }: { readonly variant: Layout; readonly children: ReactNode }) => (
  <LayoutContext value={variant}>{children}</LayoutContext>
)
const usePropertyLayout = (): Layout => use(LayoutContext)

interface OpenStateOptions {
  readonly collapsible?: boolean | undefined
  /** Under which the owner remembers the section */
  readonly settingsKey?: SectionKey | undefined
  readonly defaultOpen?: boolean | undefined
  /** Given by whoever holds the state */
  readonly open?: boolean | undefined
  readonly onOpenChange?: ((isOpen: boolean) => void) | undefined
}

function storedState(settings: SectionSettings | undefined, key: SectionKey | undefined): boolean | undefined {
  let at: SectionSettings | boolean | undefined = key && settings
  for (const part of key ?? []) at = isPlainObject(at) ? (at[part] as SectionSettings | boolean) : undefined
  return typeof at === 'boolean' ? at : undefined
}

function useSectionOpenState({ collapsible, settingsKey, defaultOpen, open, onOpenChange }: OpenStateOptions) {
  const { settings, updateSettings, isExpanded, isOpen: imposed } = use(SectionOwnerContext)
  const canCollapse = Boolean(collapsible) && !isExpanded
  // What the user did here; it counts until the owner imposes another state.
  const [own, setOwn] = useState<{ readonly imposed: boolean | undefined; readonly isOpen: boolean } | null>(null)
  const initial = storedState(settings, settingsKey) ?? imposed ?? defaultOpen ?? false
  const current = open ?? (own && own.imposed === imposed ? own.isOpen : initial)
  function toggle() {
    const next = !current
    if (open === undefined) setOwn({ imposed, isOpen: next })
    if (settingsKey) updateSettings?.(settingsKey, next)
    onOpenChange?.(next)
  }
  return { canCollapse, isOpen: !canCollapse || current, toggle }
}

interface PropertySectionProps extends Omit<ComponentProps<'section'>, 'prefix'>, OpenStateOptions {
  readonly label?: ReactNode
  readonly subLabel?: ReactNode
  readonly actions?: ReactNode
  readonly prefix?: ReactNode
  readonly labelClassName?: string
  readonly contentClassName?: string
  readonly hideHeader?: boolean
  /** Without the line beside its name */
  readonly secondary?: boolean
  /** Its name stays in view while its content scrolls. */
  readonly sticky?: boolean
}

/** Properties that belong together. A closed section draws nothing of its content. */
export function PropertySection({
  label,
  subLabel,
  actions,
  prefix,
  labelClassName,
  contentClassName,
  className,
  hideHeader,
  secondary,
  sticky,
  collapsible,
  settingsKey,
  defaultOpen,
  open,
  onOpenChange,
  children,
  ...rest
}: PropertySectionProps) {
  const layout = usePropertyLayout()
  const contentId = useId()
  const { canCollapse, isOpen, toggle } = useSectionOpenState({
    collapsible,
    settingsKey,
    defaultOpen,
    open,
    onOpenChange,
  })
  const hasHeader = !hideHeader && [label, subLabel, actions, prefix].some(Boolean)
  const hasRule = !secondary && !subLabel && Boolean(label)
  const asButton = canCollapse && {
    role: 'button',
    tabIndex: 0,
    'aria-expanded': isOpen,
    'aria-controls': isOpen ? contentId : undefined,
    onClick: toggle,
    onKeyDown(event: KeyboardEvent) {
      if (event.target !== event.currentTarget || (event.key !== 'Enter' && event.key !== ' ')) return
      event.preventDefault()
      toggle()
    },
  }
  return (
    <section
      aria-label={textOnly(label)}
      data-section={textOnly(label)}
      className={cx('flex min-w-0 flex-col', className)}
      {...rest}
    >
      {hasHeader && (
        <div
          {...asButton}
          className={cx(
            'flex items-center gap-2 rounded-md text-fore-100',
            layout === 'panel' && !subLabel && 'h-8 pointer-coarse:h-10',
            sticky && 'sticky top-0 z-1 bg-back-100',
            canCollapse && 'cursor-pointer select-none',
            canCollapse && layout === 'panel' && '-mx-1.5 px-1.5 hover:bg-back-200',
          )}
        >
          {prefix}
          <span className={cx('min-w-0', !hasRule && 'flex-1', labelClassName)}>
            <span className={cx('block truncate font-semibold', subLabel ? 'text-md' : 'text-sm')}>{label}</span>
            {subLabel && <span className="block truncate text-xs text-fore-200">{subLabel}</span>}
          </span>
          {hasRule && <span aria-hidden className="h-px flex-1 bg-back-400" />}
          {actions}
          {canCollapse && (
            <QlIcon
              icon={ICON_DEFINITIONS.chevronDown}
              width={10}
              className={cx('shrink-0 text-fore-300 transition-transform', !isOpen && '-rotate-90')}
            />
          )}
        </div>
      )}
      {isOpen && (
        <div id={contentId} className={cx('flex min-w-0 flex-col gap-3 pb-1', hasHeader && 'pt-1.5', contentClassName)}>
          {children}
        </div>
      )}
    </section>
  )
}

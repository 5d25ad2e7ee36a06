import { useStoreSelector } from '@/core/store/access'
import { pluralize } from '@/core/values/text'
import { isTrashView } from '@/documents/store/document-filters'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { IconButton } from '@/ui/kit/button/icon-button'
import { cx } from '@/ui/style/class-names'

interface DocumentSearchProps {
  readonly value: string
  readonly onChange: (text: string) => void
  /** How many documents match */
  readonly results?: number
  readonly placeholder?: string
  readonly autoFocus?: boolean
}

export function DocumentSearch({ value, onChange, results, placeholder, autoFocus = false }: DocumentSearchProps) {
  const isTrash = useStoreSelector(isTrashView)
  return (
    <label
      className={cx(
        'flex h-9 min-w-0 flex-1 cursor-text items-center gap-2.5 rounded-full border border-transparent bg-back-300 pr-2 pl-3.5',
        'transition-colors focus-within:border-primary-500 dark:bg-back-200',
        value ? 'text-primary-500' : 'text-fore-300 hover:border-fore-400',
      )}
    >
      <QlIcon icon={ICON_DEFINITIONS.search} width={16} className="shrink-0" />
      <input
        // biome-ignore lint/a11y/noAutofocus: whoever has pressed the button for it wants to type.
        autoFocus={autoFocus}
        type="text"
        autoComplete="off"
        spellCheck={false}
        aria-label="Search documents"
        placeholder={placeholder ?? (isTrash ? 'Search deleted documents' : 'Search for keywords or tags')}
        value={value}
        onChange={({ currentTarget }) => onChange(currentTarget.value)}
        onKeyDown={({ key }) => key === 'Escape' && onChange('')}
        className="min-w-0 flex-1 bg-transparent text-sm text-fore-100 outline-none placeholder:text-fore-300"
      />
      {value && results !== undefined && (
        <span className="shrink-0 animate-in rounded-full bg-back-100 px-2 text-2xs leading-5 text-fore-200 tabular-nums fade-in-0">
          {results} {pluralize('result', results)}
        </span>
      )}
      {value && (
        <IconButton
          label="Clear search"
          icon={ICON_DEFINITIONS.close}
          className="size-5 shrink-0 rounded-full"
          onClick={() => onChange('')}
        />
      )}
    </label>
  )
}

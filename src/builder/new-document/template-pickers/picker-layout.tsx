import type { ReactNode } from 'react'
import { Button } from '@/ui/kit/button/button'
import { cx } from '@/ui/style/class-names'
import { SplitView } from '../split-view'

interface PickerLayoutProps {
  readonly sections: Readonly<Record<string, string>>
  readonly section: string
  readonly onSection: (section: string) => void
  readonly onBack: () => void
  readonly children: ReactNode
}

/** Kinds at the left, what there is of the chosen kind at the right */
export const PickerLayout = ({ sections, section, onSection, onBack, children }: PickerLayoutProps) => (
  <SplitView
    onBack={onBack}
    left={
      <nav className="flex gap-1 overflow-x-auto p-3 md:flex-col">
        {Object.entries(sections).map(([name, label]) => (
          <Button
            key={name}
            size={null}
            aria-current={name === section || undefined}
            className={cx(
              'min-h-9 shrink-0 rounded-md px-3 text-left text-sm whitespace-nowrap pointer-coarse:min-h-11',
              name === section ? 'bg-back-400 font-semibold' : 'text-fore-200',
            )}
            onClick={() => onSection(name)}
          >
            {label}
          </Button>
        ))}
      </nav>
    }
  >
    {children}
  </SplitView>
)

interface PickerHeadingProps {
  readonly title: string
  readonly description?: string
  readonly children?: ReactNode
}

export const PickerHeading = ({ title, description, children }: PickerHeadingProps) => (
  <div className="mb-5 flex items-start gap-3 pr-8">
    <div className="flex-1">
      <h2 className="text-xl font-semibold">{title}</h2>
      {description?.trim() && <p className="text-sm text-fore-200">{description}</p>}
    </div>
    {children}
  </div>
)

interface PageItemProps {
  readonly label: string
  /** For what is known by its look alone */
  readonly isUnnamed?: boolean
  readonly isChosen: boolean
  readonly preview: ReactNode
  readonly onClick: () => void
}

export const PageItem = ({ label, isUnnamed = false, isChosen, preview, onClick }: PageItemProps) => (
  <button
    type="button"
    aria-label={label}
    aria-pressed={isChosen}
    className="group flex w-24 flex-col items-center gap-2 rounded-md p-1 text-center focus-visible:ring-2 focus-visible:ring-primary-500 focus-visible:outline-none"
    onClick={onClick}
  >
    <span className="transition-transform group-hover:-translate-y-0.5">{preview}</span>
    {!isUnnamed && <span className="line-clamp-2 text-xs text-fore-200">{label}</span>}
  </button>
)

export const PageItems = ({ children }: { readonly children: ReactNode }) => (
  <div className="flex flex-wrap gap-x-3 gap-y-5">{children}</div>
)

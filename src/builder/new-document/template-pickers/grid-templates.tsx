import type { ReactNode } from 'react'
import type { CustomTemplate } from '@/account/custom-templates'
import { PAGE_TEMPLATE_CATEGORIES, PAGE_TEMPLATES, type PageTemplateCategory } from '@/documents/store/page-templates'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { translate } from '@/ui/messages/lookup'
import { CustomTemplateSection } from '../custom-template-list'
import type { DocumentDraft } from '../document-draft'
import { PagePreview } from '../page-preview'
import { PageItem, PageItems, PickerHeading, PickerLayout } from './picker-layout'

const SECTIONS = Object.fromEntries(
  (['overview', ...PAGE_TEMPLATE_CATEGORIES, 'custom'] as const).map((section) => [
    section,
    translate(`templates.grid.${section}.label`),
  ]),
)

/** So many are shown in the overview; of more, all but one, which makes room for the way to the others. */
const OVERVIEW_ITEMS = 5

interface CategoryProps {
  readonly category: PageTemplateCategory
  readonly chosen: string | undefined
  readonly onPick: (grid: string) => void
  /** Shows the whole category. */
  readonly onViewAll?: () => void
}

function Category({ category, chosen, onPick, onViewAll }: CategoryProps) {
  const { items } = PAGE_TEMPLATES[category]
  const isCut = onViewAll !== undefined && items.length > OVERVIEW_ITEMS
  return (
    <PageItems>
      {(isCut ? items.slice(0, OVERVIEW_ITEMS - 1) : items).map((grid) => (
        <PageItem
          key={grid}
          label={translate(`templates.grid.${grid}`)}
          isChosen={grid === chosen}
          preview={<PagePreview width={72} grid={grid} isChosen={grid === chosen} />}
          onClick={() => onPick(grid)}
        />
      ))}
      {isCut && (
        <PageItem
          label="View all"
          isChosen={false}
          preview={
            <span className="flex h-[102px] w-[72px] items-center justify-center rounded-[3px] border-2 border-fore-500">
              <QlIcon icon={ICON_DEFINITIONS.moreHoriz} width={20} className="text-fore-300" />
            </span>
          }
          onClick={onViewAll}
        />
      )}
    </PageItems>
  )
}

interface GridTemplatesProps {
  readonly section: string
  readonly onSection: (section: string) => void
  readonly chosen: Pick<DocumentDraft, 'grid' | 'customTemplate'>
  readonly onPickGrid: (grid: string) => void
  readonly onPickTemplate: (template: CustomTemplate) => void
  /** Leads to the making of a template. */
  readonly onAdd: () => void
  readonly onBack: () => void
}

const Part = ({ title, children }: { readonly title: string; readonly children: ReactNode }) => (
  <section className="mb-6 border-b border-fore-500 pb-6 last:mb-0 last:border-0">
    <h3 className="mb-3 text-sm font-semibold">{title}</h3>
    {children}
  </section>
)

const isCategory = (section: string): section is PageTemplateCategory => Object.hasOwn(PAGE_TEMPLATES, section)

/** The lines on the paper: ready ones by their use, and pages of the user's own */
export function GridTemplates(props: GridTemplatesProps) {
  const { section, onSection, chosen, onPickGrid, onPickTemplate, onAdd, onBack } = props
  const grid = chosen.customTemplate ? undefined : chosen.grid
  const custom = { chosen: chosen.customTemplate, onPick: onPickTemplate, onAdd }
  const heading = isCategory(section) || section === 'overview' ? section : 'custom'
  return (
    <PickerLayout sections={SECTIONS} section={section} onSection={onSection} onBack={onBack}>
      {section === 'custom' ? (
        <CustomTemplateSection {...custom} />
      ) : (
        <PickerHeading
          title={translate(`templates.grid.${heading}.title`)}
          description={translate(`templates.grid.${heading}.description`)}
        />
      )}
      {isCategory(section) && <Category category={section} chosen={grid} onPick={onPickGrid} />}
      {section === 'overview' && (
        <>
          {PAGE_TEMPLATE_CATEGORIES.map((category) => (
            <Part key={category} title={translate(`templates.grid.${category}.title`)}>
              <Category category={category} chosen={grid} onPick={onPickGrid} onViewAll={() => onSection(category)} />
            </Part>
          ))}
          <Part title={translate('templates.grid.custom.title')}>
            <CustomTemplateSection isOverview {...custom} />
          </Part>
        </>
      )}
    </PickerLayout>
  )
}

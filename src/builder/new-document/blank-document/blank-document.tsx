import { useState } from 'react'
import type { CustomTemplate } from '@/account/custom-templates'
import { getUserSetting } from '@/account/settings'
import { updateUserSettingsAction } from '@/account/settings-changes'
import { dispatch, useStoreSelector } from '@/core/store/access'
import { deepEqual } from '@/core/values/deep-equal'
import type { PageOrientation } from '@/documents/store/page-sizes'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Button } from '@/ui/kit/button/button'
import { LabelError } from '@/ui/kit/form/fields'
import { firstMessage, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { Input } from '@/ui/kit/input/input'
import { RadioGroup } from '@/ui/kit/radio-group/radio-group'
import { translate } from '@/ui/messages/lookup'
import { messageCritical } from '@/ui/toasts/toasts-slice'
import { MainButton } from '../../main-button'
import { Field, WIDE_INPUT } from '../../pdf-tools/form-fields/fields'
import { createBlankFile, type OpenNewOptions, openNewDocument } from '../create-document'
import { type DocumentDraft, defaultsOf, isPaperColor, MOST_PAGES, validatePageCount } from '../document-draft'
import type { NewDocumentView } from '../new-document-dialog'
import { PagePreview } from '../page-preview'
import { SplitView } from '../split-view'
import { BackgroundButton, type NewPages, type NewPagesPlace, PageSizeSelect, PlaceFields } from './blank-fields'

interface BlankDocumentProps {
  readonly draft: DocumentDraft
  readonly template: CustomTemplate | undefined
  readonly newPages: NewPages | undefined
  readonly place: NewPagesPlace
  readonly options: OpenNewOptions
  readonly onChange: (fields: Partial<DocumentDraft>) => void
  readonly onPlace: (place: NewPagesPlace) => void
  readonly onView: (view: NewDocumentView) => void
  readonly onDone: () => void
}

type FieldProps = Pick<BlankDocumentProps, 'draft' | 'template' | 'onChange'>

const OrientationField = ({ draft, template, onChange }: FieldProps) => (
  <Field label="Page orientation">
    <RadioGroup.Root
      size="sm"
      aria-label="Page orientation"
      value={draft.orientation}
      disabled={template !== undefined}
      className="h-9 pointer-coarse:h-11"
      onValueChange={(next) => onChange({ orientation: next as PageOrientation })}
    >
      <RadioGroup.Item value="portrait" aria-label="Portrait" className="px-3">
        <QlIcon icon={ICON_DEFINITIONS.page} width={13} />
      </RadioGroup.Item>
      <RadioGroup.Item value="landscape" aria-label="Landscape" className="px-3">
        <QlIcon icon={ICON_DEFINITIONS.page} width={13} className="rotate-90" />
      </RadioGroup.Item>
    </RadioGroup.Root>
  </Field>
)

function BackgroundField({ draft, template, onView }: Pick<BlankDocumentProps, 'draft' | 'template' | 'onView'>) {
  const { color, grid } = draft
  const colorName = translate(`templates.color.${isPaperColor(color) ? color : 'custom'}`)
  const gridName = grid === 'blank' ? 'Blank Page' : translate(`templates.grid.${grid}` as never)
  return (
    <Field label="Page background">
      <div className="grid gap-3 sm:grid-cols-2">
        <BackgroundButton
          title="Paper color"
          description={colorName}
          preview={<PagePreview width={36} color={color} />}
          disabled={template !== undefined}
          onClick={() => onView('colorTemplates')}
        />
        <BackgroundButton
          title="Templates"
          description={template?.name ?? gridName}
          preview={<PagePreview width={36} grid={grid} template={template} />}
          onClick={() => onView('gridTemplates')}
        />
      </div>
    </Field>
  )
}

/** Nothing to keep while the next document would begin like this anyway */
function KeepAsDefault({ draft }: Pick<BlankDocumentProps, 'draft'>) {
  const stored = useStoreSelector(getUserSetting('documentSettings'))
  if (deepEqual(stored, defaultsOf(draft))) return null
  return (
    <Button
      size={null}
      className="min-h-8 rounded-md px-2 text-sm text-fore-200 pointer-coarse:min-h-11"
      onClick={() => void dispatch(updateUserSettingsAction({ documentSettings: defaultsOf(draft) }))}
    >
      {translate('document.blank.saveDefault')}
    </Button>
  )
}

/** Title, size and paper of what is going to be written on */
export function BlankDocument({ draft, template, newPages, place, options, ...on }: BlankDocumentProps) {
  const { onChange, onPlace, onView, onDone } = on
  const { title, pagesCount, orientation, color, grid } = draft
  const titleError = newPages ? undefined : firstMessage([validateRequired, validateMaxLength(999)], title)
  const countError = validatePageCount(pagesCount)
  const isPlaceMissing = newPages !== undefined && !place.pageId
  // Until the dialog is gone: a second press would make a second document.
  const [isBusy, setIsBusy] = useState(false)

  async function create(): Promise<void> {
    setIsBusy(true)
    try {
      const file = await createBlankFile(draft, template)
      if (newPages) await newPages.onCreate(file, place)
      else await openNewDocument(file, title, options)
      onDone()
    } catch (failure) {
      setIsBusy(false)
      messageCritical('creating document', failure)
    }
  }
  const words = newPages ? 'document.newPage' : 'document.blank'
  const pageSize = (
    <Field label="Page size">
      <PageSizeSelect draft={draft} disabled={template !== undefined} onChange={onChange} />
    </Field>
  )
  return (
    <SplitView
      left={
        <div className="m-auto flex flex-col items-center gap-4 p-4 max-md:hidden">
          <PagePreview width={149} color={color} grid={grid} orientation={orientation} template={template} />
          <span className="text-xs text-fore-200">Preview</span>
        </div>
      }
    >
      <form
        className="m-auto flex w-full max-w-[480px] flex-col gap-5"
        onSubmit={(event) => {
          event.preventDefault()
          if (!titleError && !countError && !isPlaceMissing) void create()
        }}
      >
        <div>
          <h2 className="text-xl font-semibold">{translate(`${words}.title`)}</h2>
          <p className="text-sm text-fore-200">{translate(`${words}.description`)}</p>
        </div>
        <div className="grid grid-cols-[1fr_112px] gap-x-3 gap-y-5">
          {newPages ? (
            pageSize
          ) : (
            <Field label="Document title" error={titleError}>
              <Input
                {...WIDE_INPUT}
                autoFocus
                aria-label="Document title"
                placeholder="Eg: My First Document"
                error={titleError}
                value={title}
                onFocus={({ currentTarget }) => currentTarget.select()}
                onValueChange={(text) => onChange({ title: String(text) })}
              />
            </Field>
          )}
          <Field label="Pages">
            <Input
              {...WIDE_INPUT}
              type="number"
              min={1}
              max={MOST_PAGES}
              aria-label="Pages"
              error={countError}
              value={pagesCount}
              onValueChange={(text) => onChange({ pagesCount: String(text) })}
            />
          </Field>
          {countError && <LabelError className="col-span-2 -mt-3">{countError}</LabelError>}
          {newPages ? (
            <Field label="Placement" className="max-sm:col-span-2">
              <PlaceFields ranges={newPages.ranges} place={place} onChange={onPlace} />
            </Field>
          ) : (
            pageSize
          )}
          <OrientationField draft={draft} template={template} onChange={onChange} />
        </div>
        <BackgroundField draft={draft} template={template} onView={onView} />
        <div className="flex flex-wrap items-center justify-between gap-3">
          <div className="flex">{!newPages && <KeepAsDefault draft={draft} />}</div>
          <MainButton type="submit" disabled={Boolean(isBusy || titleError || countError || isPlaceMissing)}>
            {translate(`${words}.button`)}
          </MainButton>
        </div>
      </form>
    </SplitView>
  )
}

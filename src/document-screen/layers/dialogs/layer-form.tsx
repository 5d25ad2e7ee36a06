/*
 * Builds the form for the name, the export setting and, for a new layer, the place of a layer. The
 * values live in the form store, and the caller gets them in onSubmit and does the saving. Some
 * places are relative to another layer, and until one is chosen, submitting is held back both at
 * the button and in the submit handler. The row for the place is drawn only for a new layer and
 * when there are layers to choose from.
 */
import { useStore } from '@tanstack/react-form'
import { useMemo } from 'react'
import { ICON_DEFINITIONS } from '@/ui/icons/icon-definitions'
import { QlIcon } from '@/ui/icons/ql-icon'
import { Switch } from '@/ui/kit/checkbox-switch'
import { DialogButtons, MAIN_BUTTON } from '@/ui/kit/dialog/dialog-buttons'
import { useAppForm } from '@/ui/kit/form/app-form'
import { FormRoot } from '@/ui/kit/form/fields'
import { fieldValidators, validateMaxLength, validateRequired } from '@/ui/kit/form/validators'
import { DropdownMenu } from '@/ui/kit/menu'
import { Select } from '@/ui/kit/select/select'
import { Tooltip } from '@/ui/kit/tooltip'
import {
  type InsertAt,
  LAYER_INSERT_POSITIONS,
  type LayerPlacement,
  type LayerSection,
  needsReference,
} from '../layer-model/layer-groups'
import { LayerMenuItems } from './layer-menu-items'

const MAX_LABEL_LENGTH = 128

export interface LayerFormValues extends LayerPlacement {
  /**
   * Handed over as typed: the form checks that it is there and not too long, but leaves trimming
   * to the receiver.
   */
  readonly label: string
  readonly visibleInExport: boolean
}

interface InsertReferenceProps {
  readonly sections: readonly LayerSection[]
  readonly relativeToLayerId: string | null
  readonly onSelect: (layerId: string) => void
}

/**
 * Shows the chosen layer on a button that opens the layer menu. It holds no state of its own: the
 * id comes from the form field, and a choice goes back there through onSelect.
 */
function InsertReference({ sections, relativeToLayerId, onSelect }: InsertReferenceProps) {
  // The sections are joined into one list, since the id does not tell which section it belongs to.
  // Without a match, the button asks the user to select a layer.
  const chosen = sections.flatMap(({ items }) => items).find(({ id }) => id === relativeToLayerId)
  return (
    <DropdownMenu.Root modal={false}>
      <DropdownMenu.Trigger asChild>
        <Select.Button outline ghost size="xs" aria-label="Layer" className="min-w-0 flex-1">
          {chosen?.label ?? 'Select layer'}
        </Select.Button>
      </DropdownMenu.Trigger>
      <DropdownMenu.Content side="bottom" align="start" sideOffset={6} className="w-56 overflow-y-auto">
        <LayerMenuItems
          sections={sections}
          showSectionLabels={false}
          currentLayerId={relativeToLayerId}
          onSelect={onSelect}
        />
      </DropdownMenu.Content>
    </DropdownMenu.Root>
  )
}

/**
 * The options appear in the order of the table's keys. The cast is needed because Object.keys is
 * typed as returning plain strings.
 */
const INSERT_AT = Object.keys(LAYER_INSERT_POSITIONS) as InsertAt[]

interface LayerFormProps {
  /**
   * Without the row for the place, insertAt and relativeToLayerId are submitted just as given
   * here. A place that needs a reference must then come with one, or the form could not be
   * submitted and would offer no way to choose it.
   */
  readonly defaultValues: LayerFormValues
  /**
   * Switches the texts, selects the name on focus, and allows the row for the place if
   * insertSections has entries.
   */
  readonly isNew?: boolean
  /**
   * Concerns the submit button alone; the form's submit handler does not look at it.
   */
  readonly allowNoChange?: boolean
  /** The layers beside which a new one can go */
  readonly insertSections?: readonly LayerSection[]
  readonly onSubmit: (values: LayerFormValues) => unknown
  readonly onCancel: () => void
}

export function LayerForm({
  defaultValues,
  isNew = false,
  allowNoChange = false,
  insertSections = [],
  onSubmit,
  onCancel,
}: LayerFormProps) {
  // The result of onSubmit is returned, so when the caller gives a promise, the form counts as
  // submitting until it settles.
  const form = useAppForm({ defaultValues, onSubmit: ({ value }) => onSubmit(value) })
  // Selects a single boolean, so this subscription re-renders the form when the answer flips and
  // not at each key typed. A place that needs a reference gives true while the id is null and
  // false once a layer is picked; any other place gives false. An id picked earlier is not reset
  // when the place changes, so a receiver has to look at insertAt first.
  const isMissingReference = useStore(
    form.store,
    ({ values }) => needsReference(values.insertAt) && !values.relativeToLayerId,
  )
  // Kept the same across renders, as nothing in it depends on the props.
  const validators = useMemo(
    () => fieldValidators({ validate: [validateRequired, validateMaxLength(MAX_LABEL_LENGTH)] }),
    [],
  )
  // The handler repeats the check for the missing reference, because a form can also be submitted
  // with Enter and not just by the button. The place is read through its own subscription further
  // down, so the choice of a reference layer comes and goes with it.
  return (
    <form.AppForm>
      <FormRoot className="flex flex-col gap-4" onSubmit={() => !isMissingReference && form.handleSubmit()}>
        <form.AppField name="label" validators={validators}>
          {(field) => (
            <field.LabelInputField
              autoFocus={isNew ? 'select' : true}
              label="Layer name"
              placeholder={isNew ? 'New layer name...' : 'Layer name...'}
            />
          )}
        </form.AppField>
        <form.AppField name="visibleInExport">
          {(field) => (
            <div className="flex items-center gap-2 text-sm">
              <span id="visible-in-export">Include when converting</span>
              <Tooltip
                size="sm"
                contentClassName="w-48 space-y-2 font-normal"
                content={
                  <>
                    <p>
                      When enabled, the content in this layer will remain visible when converted to another file format.
                    </p>
                    <p>Note: some apps show this option as "Export".</p>
                  </>
                }
              >
                <span className="text-fore-300">
                  <QlIcon icon={ICON_DEFINITIONS.infoAlt} width={14} />
                </span>
              </Tooltip>
              <Switch
                size="sm"
                aria-labelledby="visible-in-export"
                className="ml-auto"
                value={field.state.value}
                onValueChange={field.handleChange}
              />
            </div>
          )}
        </form.AppField>
        {isNew && insertSections.length > 0 && (
          <div className="flex items-center gap-2 text-sm">
            <span id="insert-layer" className="shrink-0">
              Insert layer
            </span>
            <form.AppField name="insertAt">
              {(field) => (
                <Select.Root value={field.state.value} onValueChange={(value) => field.handleChange(value as InsertAt)}>
                  <Select.TriggerButton outline ghost size="xs" aria-labelledby="insert-layer" />
                  <Select.Content>
                    {INSERT_AT.map((value) => (
                      <Select.Item key={value} value={value}>
                        {LAYER_INSERT_POSITIONS[value].text}
                      </Select.Item>
                    ))}
                  </Select.Content>
                </Select.Root>
              )}
            </form.AppField>
            <form.Subscribe selector={({ values }) => values.insertAt}>
              {(insertAt) =>
                needsReference(insertAt) && (
                  <form.AppField name="relativeToLayerId">
                    {(field) => (
                      <InsertReference
                        sections={insertSections}
                        relativeToLayerId={field.state.value}
                        onSelect={field.handleChange}
                      />
                    )}
                  </form.AppField>
                )
              }
            </form.Subscribe>
          </div>
        )}
        <DialogButtons onCancel={onCancel}>
          <form.Submit {...MAIN_BUTTON} allowNoChange={allowNoChange} {...(isMissingReference && { disabled: true })}>
            {isNew ? 'Create' : 'Done'}
          </form.Submit>
        </DialogButtons>
      </FormRoot>
    </form.AppForm>
  )
}

/*
 * Shows the inputs that suit the selected measurements: depth, caption settings and the leader
 * length. The kinds present in the selection decide which caption options are offered, and the
 * leader field previews while typing and writes on commit.
 */
import { isAreaType, isLengthType } from '@/annotations/kinds'
import { readPoints } from '@/annotations/measurement/typed-length'
import { getAnnotationType } from '@/annotations/records'
import { translate } from '@/ui/messages/lookup'
import { CaptionAttributes } from '../tool-properties/caption-inputs'
import { DepthInputs } from '../tool-properties/measurement-inputs'
import { isMixed, useProperty } from '../tool-properties/property-source'
import { NumberField } from './number-field'
import { useSelectionData } from './selection-data'

/** How far the lines of lengths stand from what they measure */
function LeaderLengthField() {
  const leader = useProperty('measureOffsets', 'lengthOffset')
  // No field is drawn when the property source offers no such property for the selection.
  if (!leader) return null
  // Mixed values show as null rather than 0, since 0 is a real length. A null preview cancels the
  // pending one.
  const { value, change, cancel } = leader
  return (
    <NumberField
      label={translate('canvas.toolProp.leader')}
      labelClassName="w-14"
      read={readPoints}
      value={isMixed(value) ? null : (value ?? 0)}
      onPreview={(next) => (next === null ? cancel() : change(next, false))}
      onCommit={(next) => change(next)}
    />
  )
}

export function MeasureProperties() {
  const { annotations, pageKey } = useSelectionData().data
  const types = new Set(annotations.map(getAnnotationType))
  // One kind other than 'length' in this list hides the leader field. An empty list passes the
  // every check below, leaving the decision to LeaderLengthField.
  const measured = [...types].filter((type) => isAreaType(type) || isLengthType(type))
  return (
    <>
      <DepthInputs title={translate('canvas.toolProp.depth')} pageId={pageKey?.pageId} />
      <CaptionAttributes
        hasAreas={measured.some(isAreaType)}
        hasLengths={measured.some(isLengthType)}
        hasPlacement={types.has('length')}
        hasSegments={types.has('polyLength')}
      />
      {measured.every((type) => type === 'length') && <LeaderLengthField />}
    </>
  )
}

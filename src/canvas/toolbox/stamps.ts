import { parseAnnotation } from '@/annotations/parse-record'
import type { AnnotationRecord } from '@/annotations/records'
import { STAMP_PRESETS, type StampPreset } from '@/annotations/stamp-presets'
import type { ToolSettings } from '@/annotations/tool-styles'
import { reportError } from '@/core/diagnostics/crash-reporting'
import { dispatch } from '@/core/store/access'
import { intentRegistry, registerStartValue } from '@/core/store/intents'
import type { RootState } from '@/core/store/root-state'
import { soundRecords } from '@/core/store/stored-values'
import { isPlainObject, ownValue } from '@/core/values/records'
import { getAnnotationResourceBlob, uploadResource } from '@/documents/annotations/resources'
import { type ApiStamp, stampsService } from '@/services/stamps'
import { fromApiAnnotation, toApiAnnotation } from '@/sync/server-annotations/annotation-records'
import type { PdfApiAnnotation } from '@/sync/server-annotations/pdf-annotations'

/** A stamp ready to be placed: it lies upright, and on no page. */
export type StampEntry = StampPreset

type StampTable = Readonly<Record<string, StampEntry>>

declare module '@/core/store/root-state' {
  interface RootState {
    /** Ids of the stamps that the user has saved, the newest first; absent until they were fetched */
    canvasStampsList?: readonly string[]
    canvasStampsCollection?: StampTable
  }
  interface Intents {
    /** Saves a stamp for its user. Nothing changes here unless that has worked. */
    canvasStampsCreate: (stamp: AnnotationRecord) => Promise<StampEntry>
    canvasStampsFetch: () => Promise<readonly StampEntry[]>
    canvasStampsDelete: (ids: readonly string[]) => Promise<void>
  }
  interface CentralActions {
    canvasStampsAdd: [entry: StampEntry]
    canvasStampsSet: [entries: readonly StampEntry[]]
  }
}

function parseEntry(stored: unknown, id: string): StampEntry | undefined {
  const annotation = isPlainObject(stored) ? parseAnnotation(stored.annotation) : null
  return annotation ? { id, annotation } : undefined
}

registerStartValue('canvasStampsList', undefined, { persist: true, reach: 'devices' })
registerStartValue('canvasStampsCollection', undefined, {
  // Saved stamps can be placed without a connection, too.
  persist: { load: (stored) => (stored === undefined ? undefined : soundRecords(stored, parseEntry)) },
  reach: 'devices',
})

/** What the tool places: the stamp that it names, as long as there is one. */
export function stampForTool(
  state: RootState,
  { stampId = '' }: Pick<ToolSettings, 'stampId'>,
): StampEntry | undefined {
  const saved = ownValue(state.canvasStampsCollection ?? {}, stampId)
  return saved ?? ownValue(STAMP_PRESETS, stampId) ?? Object.values(STAMP_PRESETS)[0]
}

// The server names pictures by their keys alone, and has all of them.
const readStamp = (annotation: unknown) =>
  fromApiAnnotation(annotation as PdfApiAnnotation, { turns: 0, resources: {} })

/** One that is damaged must not hide the others. */
function toEntries({ id, annotation }: ApiStamp): readonly StampEntry[] {
  try {
    return [{ id, annotation: readStamp(annotation) }]
  } catch (failure) {
    reportError(failure)
    return []
  }
}

/** The user's other devices ask the server for the pictures in a stamp. */
async function uploadPictures({ childAnnotations }: AnnotationRecord): Promise<void> {
  const pictures = childAnnotations.flatMap(({ resourceReferences = [] }) => resourceReferences)
  await Promise.all(
    pictures.map(async ({ key, uri, isRemote }) => {
      const file = isRemote ? null : await getAnnotationResourceBlob(key, uri)
      if (file) await uploadResource(key, file)
    }),
  )
}

async function createStamp(stamp: AnnotationRecord): Promise<StampEntry> {
  await uploadPictures(stamp)
  const sent = toApiAnnotation(stamp)
  const { id } = await stampsService.create({ id: stamp.id, annotation: sent })
  const saved = readStamp(sent)
  const childAnnotations = saved.childAnnotations.map((part, index) => ({
    ...part,
    resourceReferences: stamp.childAnnotations[index]?.resourceReferences ?? [],
  }))
  const entry: StampEntry = { id, annotation: { ...saved, childAnnotations } }
  dispatch('canvasStampsAdd', entry)
  return entry
}

async function fetchStamps(): Promise<readonly StampEntry[]> {
  const { stamps } = (await stampsService.list()) ?? {}
  const entries = (stamps ?? []).toReversed().flatMap(toEntries)
  dispatch('canvasStampsSet', entries)
  return entries
}

async function deleteStamps(ids: readonly string[]): Promise<void> {
  await Promise.all(ids.map((stampId) => stampsService.delete({ stampId })))
  dispatch('canvasStampsDelete', ids)
}

const { handler, pair } = intentRegistry

handler('canvasStampsAdd', (state, entry) => ({
  ...state,
  canvasStampsList: [entry.id, ...(state.canvasStampsList ?? [])],
  canvasStampsCollection: { ...state.canvasStampsCollection, [entry.id]: entry },
}))
handler('canvasStampsSet', (state, entries) => ({
  ...state,
  canvasStampsList: entries.map(({ id }) => id),
  canvasStampsCollection: Object.fromEntries(entries.map((entry) => [entry.id, entry])),
}))
export const canvasStampsCreate = pair('canvasStampsCreate', createStamp)
export const canvasStampsFetch = pair('canvasStampsFetch', fetchStamps)
export const canvasStampsDelete = pair('canvasStampsDelete', deleteStamps, (state, ids) => ({
  ...state,
  canvasStampsList: (state.canvasStampsList ?? []).filter((id) => !ids.includes(id)),
  canvasStampsCollection: Object.fromEntries(
    Object.entries(state.canvasStampsCollection ?? {}).filter(([id]) => !ids.includes(id)),
  ),
}))

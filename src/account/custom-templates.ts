import type { RootState } from '@/core/store/root-state'
import { defineStore } from '@/core/store/slices'
import { store } from '@/core/store/store'
import { likeStart, recordParser, soundRecords } from '@/core/store/stored-values'
import { isText } from '@/core/values/checks'
import { isSameColor } from '@/core/values/colors'
import { isHexColor } from '@/core/values/text'
import { documentTemplatePath, documentTemplatesPath } from '@/services/endpoints'
import { httpDelete, httpGet, httpPut } from '@/services/http-client'
import { fileUploadCreate, fileUploadsDeleteAction } from '@/services/uploads'

/** A page of the user's own, to start new documents from */
export interface CustomTemplate {
  readonly id: string
  readonly name: string
  /** "595x842", in points */
  readonly pageSize: string
  /** Where the file is, and a picture of it, for those that came from the server. Both change from time to time. */
  readonly blob?: string
  readonly thumbnailBlob?: string
}

export const MAX_CUSTOM_TEMPLATES = 20

const DEFAULT_CUSTOM_COLORS: readonly string[] = [
  ...['#FF4D5C', '#D44021', '#E453AA', '#FF70F1', '#F48400', '#FFA42B', '#FFCC18', '#FFE13A'],
  ...['#7BF068', '#0CCD77', '#578EFF', '#3B76EC', '#A467F3', '#8039DC'],
]

interface TemplatesState {
  readonly customColors: readonly string[]
  readonly customTemplates: Readonly<Record<string, CustomTemplate>>
}

declare module '@/core/store/root-state' {
  interface RootState {
    documentsTemplates?: TemplatesState
  }
}

const START: TemplatesState = { customColors: DEFAULT_CUSTOM_COLORS, customTemplates: {} }

const parseTemplate = recordParser<CustomTemplate>(
  { id: isText, name: isText, pageSize: isText, blob: isText, thumbnailBlob: isText },
  ...(['id', 'name', 'pageSize'] as const),
)

const slice = defineStore(store, {
  key: 'documentsTemplates',
  initialState: START,
  persist: {
    load(stored) {
      const { customColors, customTemplates } = likeStart(START, stored)
      return {
        customColors: customColors.filter(isHexColor),
        customTemplates: soundRecords(customTemplates, parseTemplate),
      }
    },
  },
  reach: 'windows',
})

export const getCustomColors = (state: RootState): readonly string[] => slice.getState(state).customColors
export const getCustomTemplates = (state: RootState) => slice.getState(state).customTemplates

export const addCustomColor = slice.defineSliceAction('addCustomColors', (state, color: string) => ({
  ...state,
  customColors: state.customColors.some((other) => isSameColor(other, color))
    ? state.customColors
    : [...state.customColors, color],
}))
export const deleteCustomColor = slice.defineSliceAction('deleteCustomColors', (state, color: string) => ({
  ...state,
  customColors: state.customColors.filter((other) => other !== color),
}))

const setTemplates = slice.defineSliceAction(
  'setCustomTemplates',
  (state, customTemplates: TemplatesState['customTemplates']) => ({ ...state, customTemplates }),
)
const templatesNow = () => getCustomTemplates(store.getState())

// ---- what the server keeps ----

const fetchTemplates = httpGet<{ readonly templates?: readonly CustomTemplate[] } | null>(documentTemplatesPath)
const putName = httpPut<unknown, Pick<CustomTemplate, 'name'>>(documentTemplatePath)
const deleteTemplate = httpDelete(documentTemplatePath)

/** What was deleted on another device goes here, too; what was uploaded meanwhile stays. */
export async function refreshCustomTemplates(): Promise<void> {
  const before = templatesNow()
  const answer = await fetchTemplates()
  const added = Object.values(templatesNow()).filter(({ id }) => !before[id])
  setTemplates(Object.fromEntries([...(answer?.templates ?? []), ...added].map((template) => [template.id, template])))
}

const UPLOAD_KIND = 'documentTemplate'

export async function uploadCustomTemplate(template: CustomTemplate, file: File): Promise<void> {
  const { id, name, pageSize } = template
  const data = { data: JSON.stringify({ id, name, pageSize }) }
  const about = { id, kind: UPLOAD_KIND, fileName: name, fields: { templateId: id } }
  await fileUploadCreate({ ...about, path: documentTemplatesPath, file, data })
  setTemplates({ ...templatesNow(), [id]: template })
}

/** The tray of uploads offers a new template until it was used. */
export const forgetTemplateUpload = ({ id }: CustomTemplate): void => void fileUploadsDeleteAction(UPLOAD_KIND, [id])

export async function renameCustomTemplate(template: CustomTemplate, name: string): Promise<void> {
  await putName({ id: template.id }, { name })
  setTemplates({ ...templatesNow(), [template.id]: { ...template, name } })
}

export async function deleteCustomTemplate({ id }: CustomTemplate): Promise<void> {
  await deleteTemplate({ id })
  fileUploadsDeleteAction(UPLOAD_KIND, [id])
  const { [id]: _deleted, ...others } = templatesNow()
  setTemplates(others)
}

import { soundItems } from '@/core/store/stored-values'
import { type Check, hasFields, isListOf, isNumber, isText } from '@/core/values/checks'
import { isPlainObject } from '@/core/values/records'
import type { PageRecord } from './page-records'
import { parsePage } from './stored-documents'

/** What can be done with the pages of a document that is put together from several files */
interface PageChanges {
  /** Each goes to its own index. */
  readonly addPages: { readonly pages: readonly PageRecord[] }
  readonly deletePages: { readonly ids: readonly string[] }
  /** Puts them together in front of that page; without one, at the end. */
  readonly movePages: { readonly ids: readonly string[]; readonly before: string | null }
  readonly orderPages: { readonly ids: readonly string[] }
  readonly rotatePages: { readonly ids: readonly string[]; readonly quarterTurns: 1 | -1 }
}

export type PageStepType = keyof PageChanges
export type PageStep<Type extends PageStepType = PageStepType> = {
  readonly [Key in Type]: {
    readonly type: Key
    /** Those that the screen shows one by one when they come back */
    readonly expanded?: readonly string[] | undefined
  } & PageChanges[Key]
}[Type]

/** The steps that lead back and forth, the next one last */
export interface PageHistory {
  readonly undo: readonly PageStep[]
  readonly redo: readonly PageStep[]
}

export const NO_PAGE_HISTORY: PageHistory = { undo: [], redo: [] }
export const PAGE_HISTORY_LIMIT = 50

const isIds = isListOf(isText)
const CHECKS: { readonly [Type in PageStepType]: Check } = {
  addPages: hasFields({ pages: Array.isArray }),
  deletePages: hasFields({ ids: isIds }),
  movePages: hasFields({ ids: isIds }),
  orderPages: hasFields({ ids: isIds }),
  rotatePages: hasFields({ ids: isIds, quarterTurns: isNumber }),
}

function parseStep(stored: unknown): PageStep | undefined {
  const { type } = isPlainObject(stored) ? stored : {}
  if (typeof type !== 'string' || !Object.hasOwn(CHECKS, type) || !CHECKS[type as PageStepType](stored)) {
    return undefined
  }
  const step = stored as PageStep
  return step.type === 'addPages' ? { ...step, pages: soundItems(step.pages, parsePage) } : step
}

/** Steps build on each other: none that comes before a damaged one can be taken. */
function parseSteps(stored: unknown): readonly PageStep[] {
  const steps = Array.isArray(stored) ? stored.map(parseStep) : []
  return steps.slice(steps.lastIndexOf(undefined) + 1) as PageStep[]
}

export const parsePageHistory = (stored: unknown): PageHistory | undefined =>
  isPlainObject(stored) ? { undo: parseSteps(stored.undo), redo: parseSteps(stored.redo) } : undefined

const newest = (steps: readonly PageStep[]): readonly PageStep[] => steps.slice(-PAGE_HISTORY_LIMIT)

export const withStep = ({ undo }: PageHistory, step: PageStep): PageHistory => ({
  undo: newest([...undo, step]),
  redo: [],
})

/** The last step of one list was taken: what leads back from it goes to the other. */
export const withTakenStep = (history: PageHistory, from: keyof PageHistory, reverse: PageStep): PageHistory => {
  const taken = history[from].slice(0, -1)
  return from === 'undo'
    ? { undo: taken, redo: newest([...history.redo, reverse]) }
    : { redo: taken, undo: newest([...history.undo, reverse]) }
}

/** Without what these pages would need to come back */
export function withoutPagesInHistory({ undo, redo }: PageHistory, lost: ReadonlySet<string>): PageHistory {
  const clean = (steps: readonly PageStep[]) =>
    steps.flatMap((step): PageStep[] => {
      if (step.type === 'addPages') {
        const pages = step.pages.filter(({ id }) => !lost.has(id))
        return pages.length > 0 ? [{ ...step, pages }] : []
      }
      const ids = step.ids.filter((id) => !lost.has(id))
      return ids.length > 0 ? [{ ...step, ids }] : []
    })
  return { undo: clean(undo), redo: clean(redo) }
}

import type { AnnotationRecord } from '@/annotations/records'
import type { PagePoint } from '@/core/geometry/points'
import { Listeners } from '@/core/messaging/listeners'
import { createKeyValueStore } from '@/core/storage/key-value-store'
import { parse } from '@/core/store/stored-records'
import type { RecordChange } from './change-intents'

/** What somebody has half done on pages. */
export interface UnfinishedWork {
  /** What will become of markups, and how they were when it began. Where that is missing, they are new. */
  readonly changes?: readonly RecordChange[]
  /** Set point by point. Its tool goes on with it. */
  readonly shape?: { readonly type: string; readonly pageId: string; readonly points: readonly PagePoint[] }
}

/**
 * It goes into the document when the user has finished it. Until then it is kept here: whoever opens the document after the
 * browser was ended finds it there.
 */
export const unfinishedWork = createKeyValueStore<string>('unfinishedTexts')

/** Nothing for what is damaged. */
export function parseWork(text: string | undefined): UnfinishedWork | undefined {
  const value = parse(text ?? 'null') as UnfinishedWork | AnnotationRecord | null | undefined
  if (!value || typeof value !== 'object') return undefined
  // Earlier versions kept a text alone.
  return 'type' in value ? { changes: [{ after: value }] } : value
}

/** As long as it is held, somebody is still at it. */
export const workLockName = (key: string): string => `unfinished work ${key}`

/** Another window that was told to finish takes a moment to save what it has made of it. */
export async function untilNobodyIsAtWork(): Promise<void> {
  const keys = (await unfinishedWork.getAllKeys()) as string[]
  await Promise.all(keys.map((key) => navigator.locks?.request(workLockName(key), () => undefined)))
}

export const pagesOfWork = ({ changes = [], shape }: UnfinishedWork): readonly string[] => [
  ...changes.flatMap(({ after }) => after?.pageId ?? []),
  ...(shape ? [shape.pageId] : []),
]

const inHand = new Map<string, () => boolean>()
const endings = new Listeners()

/** Whether somebody is at something in this window: nothing may move away under their hands. */
export const hasWorkInHand = (): boolean => [...inHand.values()].some((isGoingOn) => isGoingOn())
export const onWorkDone = endings.add

/** Returns what ends it. */
export function takeInHand(key: string, isGoingOn: () => boolean): () => void {
  inHand.set(key, isGoingOn)
  return () => {
    inHand.delete(key)
    endings.trigger()
  }
}

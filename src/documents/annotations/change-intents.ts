import type { AnnotationRecord } from '@/annotations/records'
import { intentRegistry } from '@/core/store/intents'
import type { PageKey } from '@/core/values/document-keys'
import type { HistoryOptions } from './history'

// Changes of markups are carried out by the sync, which stands above this folder: here is what it is asked to do.

/** Both records replace a markup, only `before` removes one, only `after` adds one. */
export interface RecordChange {
  readonly before?: AnnotationRecord
  readonly after?: AnnotationRecord
  /** Of what is new, where two may make the same at once: then it is one markup. */
  readonly newId?: string
}

/** Fields that hold what people write: what two of them write at the same time is merged. */
export const WORD_FIELDS = ['content', 'subject', 'captionLabel'] as const satisfies (keyof AnnotationRecord)[]

export type WordField = (typeof WORD_FIELDS)[number]
export type Words = Readonly<Partial<Record<WordField, string>>>

export interface MarkupCommand {
  readonly type: 'add' | 'update' | 'del'
  readonly annotation: AnnotationRecord
  /**
   * What an update means to change; all of the markup if nobody says. Of a new one that somebody else may have made as
   * well: what differs from what both began with.
   */
  readonly changed?: readonly (keyof AnnotationRecord)[] | undefined
  /** `annotation` has only what it changes, and what tells edits apart. */
  readonly isPart?: true | undefined
  /** The words among it, as they were before */
  readonly wordsBefore?: Words | undefined
  /** Its place and shape, as they were before */
  readonly shapeBefore?: Partial<AnnotationRecord> | undefined
}

export interface PageCommands {
  readonly pageKey: PageKey
  readonly commands: readonly MarkupCommand[]
}

/** What became of the markups of a page, by kind of command and in the order of the commands. */
export interface PageChangeLists {
  readonly add: readonly AnnotationRecord[]
  readonly update: readonly AnnotationRecord[]
  readonly del: readonly AnnotationRecord[]
}

export interface PageResult {
  readonly pageKey: PageKey
  readonly changes: PageChangeLists
}

/** By page id; empty when there was nothing to do. */
export type PagesResult = Readonly<Record<string, PageResult>>

/** Asks that what comes back is selected where something is selected already. */
export const FOLLOW_SELECTION = 'follow'

export interface PagesCommandsOptions {
  /** Sends the commands to the server, if the document is there. */
  readonly withPost?: boolean
  /** Selects what was added. */
  readonly withSelect?: boolean | typeof FOLLOW_SELECTION | undefined
}

declare module '@/core/store/root-state' {
  interface Intents {
    /** Changes the markups of a page without a way back. */
    canvasAnnotationsCommands: (
      pageKey: PageKey,
      commands: readonly MarkupCommand[],
      withPost?: boolean,
    ) => PageChangeLists
    /** The commands of several pages, by page id, in one step. */
    canvasAnnotationsPagesCommands: (
      pages: Readonly<Record<string, PageCommands>>,
      options?: PagesCommandsOptions,
    ) => PagesResult
    /** Replaces markups as the user does: it can be undone. */
    canvasPageAnnotationsReplace: (
      pageKey: PageKey,
      changes: readonly RecordChange[],
      history?: HistoryOptions,
    ) => Promise<PageResult | undefined>
    /** The same without a change of the selection. */
    canvasPageAnnotationsReplaceNoSelect: (
      pageKey: PageKey,
      changes: readonly RecordChange[],
      history?: HistoryOptions,
    ) => Promise<PageResult | undefined>
    /** Fetches the markups of a page where the server has others. */
    canvasPageAnnotationsHashFetch: (pageKey: PageKey, document?: unknown) => Promise<unknown>
  }
}

// Calls that go up: to the owner's function of the same name.
export const canvasAnnotationsCommands = intentRegistry.map('canvasAnnotationsCommands')
export const canvasAnnotationsPagesCommands = intentRegistry.map('canvasAnnotationsPagesCommands')
export const canvasPageAnnotationsReplace = intentRegistry.map('canvasPageAnnotationsReplace')

import type { AnnotationRecord } from '@/annotations/records'
import type { PageKey } from '@/core/document-keys'

// Changes of markups are carried out by the sync, which stands above this folder: here is what it is asked to do.

/** Both records replace a markup, only `before` removes one, only `after` adds one. */
export interface RecordChange {
  readonly before?: AnnotationRecord
  readonly after?: AnnotationRecord
}

export interface AnnotationCommand {
  readonly type: 'add' | 'update' | 'del'
  readonly annotation: AnnotationRecord
}

export interface PageCommands {
  readonly pageKey: PageKey
  readonly commands: readonly AnnotationCommand[]
}

export interface PagesCommandsOptions {
  /** Sends the commands to the server, if the document is there. */
  readonly withPost?: boolean
  /** Selects what was added; "follow" does so only where something is selected already. */
  readonly withSelect?: boolean | 'follow'
}

declare module '@/core/store/root-state' {
  interface Intents {
    canvasAnnotationsCommands: (pageKey: PageKey, commands: readonly AnnotationCommand[], withPost?: boolean) => unknown
    /** The commands of several pages, by page id, in one step. */
    canvasAnnotationsPagesCommands: (
      pages: Readonly<Record<string, PageCommands>>,
      options?: PagesCommandsOptions,
    ) => unknown
    /** Replaces markups as the user does: it can be undone. */
    canvasPageAnnotationsReplace: (pageKey: PageKey, changes: readonly RecordChange[]) => Promise<unknown>
    /** Fetches the markups of a page where the server has others. */
    canvasPageAnnotationsHashFetch: (pageKey: PageKey, document?: unknown) => Promise<unknown>
  }
}

import { reportError } from '@/core/diagnostics/crash-reporting'
import type { PageKey } from '@/core/values/document-keys'
import { closedNote } from './command-store'

const FIRST_PAUSE_MS = 10_000
const LONGEST_PAUSE_MS = 600_000

/** Documents that take nothing of this user now. Each is tried again, at first soon and then more and more rarely. */
export class ClosedDocuments {
  readonly #userId: string
  readonly #tries = new Map<string, { readonly at: number; readonly pause: number }>()
  /** The user has heard of these, perhaps in an earlier session. */
  readonly #told: Set<string>

  private constructor(userId: string, told: readonly string[]) {
    this.#userId = userId
    this.#told = new Set(told)
  }

  static readonly of = async (userId: string): Promise<ClosedDocuments> =>
    new ClosedDocuments(userId, (await closedNote.read(userId).catch(() => undefined)) ?? [])

  readonly isOpen = ({ pageKey }: { readonly pageKey: PageKey }): boolean =>
    (this.#tries.get(pageKey.documentId)?.at ?? 0) <= Date.now()

  /** Answers whether it had to wait. */
  readonly tryAgain = (documentId: string): boolean => this.#tries.delete(documentId)

  open(documentId: string): void {
    this.#tries.delete(documentId)
    if (this.#told.delete(documentId)) this.#save()
  }

  /** Answers whether that is news. */
  close(documentId: string): boolean {
    const last = this.#tries.get(documentId)
    const pause = last ? Math.min(last.pause * 2, LONGEST_PAUSE_MS) : FIRST_PAUSE_MS
    this.#tries.set(documentId, { at: Date.now() + pause, pause })
    if (this.#told.has(documentId)) return false
    this.#told.add(documentId)
    this.#save()
    return true
  }

  #save(): void {
    closedNote.write(this.#userId, [...this.#told]).catch(reportError)
  }
}

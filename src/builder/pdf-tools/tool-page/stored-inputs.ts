import { serialQueue } from '@/core/async/calls'
import { isAcceptedFile } from '@/core/files/accepted-files'
import { deleteStoredRecord, listStoredDocumentRecords, putDocumentFile } from '@/documents/storage/browser-storage'
import { type ToolFile, toolInputFile } from '../tool-files'

/** Tool inputs lie among the files of documents, as those of a document that doesn't exist. */
export const TOOLS_FILE_KEY = 'tools-file'

const numberOf = (key: string): number => Number(key.slice(key.lastIndexOf('-') + 1)) || 0

interface RestoredInputs {
  readonly files: readonly ToolFile[]
  /** Names of those that this tool can't use */
  readonly unusable: readonly string[]
}

/** Whoever comes back at once finds what is still being written. */
const inTurn = serialQueue()

/** Keeps the files of a tool, in their order, for the time after a reload. */
export class StoredInputs {
  readonly #keys = new Map<string, string>()
  #nextNumber = 0
  #kept: readonly ToolFile[] = []

  /**
   * What lay there before; what the tool can't use is deleted. To be called before anything is saved. Without kinds to
   * accept, all of it stays there for another tool.
   */
  readonly restore = inTurn(async (accept: string | undefined): Promise<RestoredInputs> => {
    const records = await listStoredDocumentRecords(TOOLS_FILE_KEY)
    records.sort((a, b) => numberOf(a.key) - numberOf(b.key))
    this.#nextNumber = numberOf(records.at(-1)?.key ?? '') + 1
    const files: ToolFile[] = []
    const unusable: string[] = []
    if (accept === undefined) return { files, unusable }
    for (const { key, val } of records) {
      const { data, type, fileName = 'untitled' } = val
      const file = new File([data], fileName, { type })
      if (isAcceptedFile(accept, file)) {
        const restored = toolInputFile(file)
        this.#keys.set(restored.id, key)
        files.push(restored)
      } else {
        unusable.push(fileName)
        await deleteStoredRecord(key)
      }
    }
    this.#kept = files
    return { files, unusable }
  })

  /** Writes what is new and deletes what is gone. */
  readonly save = inTurn(async (inputs: readonly ToolFile[]): Promise<void> => {
    const gone = this.#kept.filter((file) => !inputs.includes(file))
    this.#kept = inputs
    for (const { id } of gone) {
      const key = this.#keys.get(id)
      this.#keys.delete(id)
      if (key) await deleteStoredRecord(key)
    }
    for (const { id, file } of inputs) {
      if (this.#keys.has(id)) continue
      const key = `${TOOLS_FILE_KEY}-${this.#nextNumber++}`
      this.#keys.set(id, key)
      await putDocumentFile(key, file.type, file, TOOLS_FILE_KEY, file.name)
    }
  })
}

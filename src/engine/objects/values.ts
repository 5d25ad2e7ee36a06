import { areEqualBytes } from '@/core/values/bytes'
import {
  PdfArray,
  PdfBool,
  PdfDict,
  PdfName,
  PdfNull,
  PdfNumber,
  type PdfObject,
  PdfStream,
  PdfString,
} from './library'
import type { ObjectStore } from './object-store'

/** A name such as /Square. Plain strings are texts, so names have a type of their own. */
export class Name {
  constructor(readonly value: string) {}
}

export const name = (value: string) => new Name(value)

/** Empty for what is no name */
export const nameOf = (value: PdfInput | undefined): string => (value instanceof Name ? value.value : '')

/** What a dictionary holds. References are followed, so an indirect object reads like a direct one. */
export type PdfValue = null | boolean | number | string | Name | PdfDictionary | readonly PdfValue[]

/** What can be written into a dictionary. An indirect dictionary is written as a reference to it. */
export type PdfInput =
  null | boolean | number | string | Name | Uint8Array | PdfDictionary | readonly PdfInput[] | PdfFields

/** Fields that are undefined are left out. */
export interface PdfFields {
  readonly [key: string]: PdfInput | undefined
}

/** Dictionaries count as others even where they hold the same: whoever sets one may go on changing it. */
function isSameValue(present: PdfObject | undefined, next: PdfObject): boolean {
  if (present === next) return true
  if (present instanceof PdfNumber && next instanceof PdfNumber) return present.value === next.value
  if (present instanceof PdfBool && next instanceof PdfBool) return present.value === next.value
  if (present instanceof PdfName && next instanceof PdfName) return present.value === next.value
  if (present instanceof PdfString && next instanceof PdfString) return areEqualBytes(present.bytes, next.bytes)
  if (!(present instanceof PdfArray && next instanceof PdfArray) || present.length !== next.length) return false
  const entries = [...present]
  return [...next].every((entry, index) => isSameValue(entries[index], entry))
}

/**
 * A dictionary or stream of the document. There is one object for each, so `===` tells whether two are the same.
 * Arrays are read as plain lists: change the list, then set it again.
 */
export class PdfDictionary {
  constructor(
    private readonly store: ObjectStore,
    /** The object library's own object: for this folder only. */
    readonly raw: PdfDict,
  ) {}

  /** Undefined for a dictionary that stands inside another one. */
  get objectNumber(): number | undefined {
    return this.store.referenceOf(this.raw)?.objectNumber
  }

  get isStream(): boolean {
    return this.raw instanceof PdfStream
  }

  keys(): string[] {
    return [...this.raw.keys()].map((key) => key.value)
  }

  /** Null values count as absent, as the file format has it. */
  has(key: string): boolean {
    return this.value(key) !== undefined
  }

  get(key: string): PdfValue | undefined {
    const value = this.value(key)
    return value === undefined ? undefined : this.store.toValue(value)
  }

  private value(key: string): PdfObject | undefined {
    return this.store.resolve(this.raw.get(key))
  }

  text(key: string): string | undefined {
    const value = this.value(key)
    return value instanceof PdfString ? readText(value) : undefined
  }

  name(key: string): string | undefined {
    const value = this.value(key)
    return value instanceof PdfName ? value.value : undefined
  }

  number(key: string): number | undefined {
    const value = this.value(key)
    return value instanceof PdfNumber ? value.value : undefined
  }

  boolean(key: string): boolean | undefined {
    const value = this.value(key)
    return value instanceof PdfBool ? value.value : undefined
  }

  dictionary(key: string): PdfDictionary | undefined {
    const value = this.value(key)
    return value instanceof PdfDict ? this.store.wrap(value) : undefined
  }

  list(key: string): PdfValue[] | undefined {
    const value = this.value(key)
    return value instanceof PdfArray ? this.store.toList(value) : undefined
  }

  /** Undefined unless every entry is a number. */
  numbers(key: string): number[] | undefined {
    const list = this.list(key)
    return list?.every((entry) => typeof entry === 'number') ? list : undefined
  }

  dictionaries(key: string): PdfDictionary[] {
    return (this.list(key) ?? []).filter((entry) => entry instanceof PdfDictionary)
  }

  set(key: string, value: PdfInput | undefined): void {
    if (value === undefined) {
      this.remove(key)
      return
    }
    const next = this.store.toObject(value)
    const present = this.raw.get(key)
    if (isSameValue(next instanceof PdfArray ? this.store.resolve(present) : present, next)) return
    this.raw.set(key, next)
    this.store.changed()
  }

  assign(fields: PdfFields): this {
    for (const [key, value] of Object.entries(fields)) this.set(key, value)
    return this
  }

  remove(key: string): void {
    if (this.raw.delete(key)) this.store.changed()
  }

  clear(): void {
    for (const key of this.keys()) this.remove(key)
  }

  /** A stream's content without its filters; empty where it can't be decoded, and for a plain dictionary. */
  data(): Uint8Array {
    return this.raw instanceof PdfStream ? this.store.decode(this.raw) : new Uint8Array()
  }

  /** A stream's content as it is stored, for instance a whole JPEG file. */
  encodedData(): Uint8Array {
    return this.raw instanceof PdfStream ? this.raw.data : new Uint8Array()
  }

  /** Replaces a stream's content. With a filter the data is taken as already encoded by it. */
  setData(data: Uint8Array, filter?: string): void {
    if (!(this.raw instanceof PdfStream)) throw new Error('A plain dictionary has no data')
    this.raw.setData(data)
    if (filter) this.raw.set('Filter', PdfName.of(filter))
    this.store.changed()
  }

  /** The dictionary's own entries, to build another one from. Values that are dictionaries stay shared. */
  fields(): Record<string, PdfInput> {
    return Object.fromEntries(this.keys().map((key) => [key, this.get(key) ?? null]))
  }
}

/** The library knows two of the four forms in which programs write texts. */
export function readText(text: PdfString): string {
  const [a, b, c] = text.bytes
  if (a === 0xef && b === 0xbb && c === 0xbf) return new TextDecoder().decode(text.bytes)
  if (a === 0xff && b === 0xfe) return new TextDecoder('utf-16le').decode(text.bytes)
  return text.asString()
}

/** The object library's form of a value. */
export function toLibraryObject(value: PdfInput, referenceTo: (dictionary: PdfDictionary) => PdfObject): PdfObject {
  if (value === null) return PdfNull.instance
  if (typeof value === 'boolean') return PdfBool.of(value)
  if (typeof value === 'number') return PdfNumber.of(Number.isFinite(value) ? value : 0)
  if (typeof value === 'string') return PdfString.fromString(value)
  if (value instanceof Name) return PdfName.of(value.value)
  if (value instanceof Uint8Array) return PdfString.fromBytes(value)
  if (value instanceof PdfDictionary) return referenceTo(value)
  if (Array.isArray(value)) return new PdfArray(value.map((entry) => toLibraryObject(entry, referenceTo)))
  const fields = Object.entries(value as PdfFields).flatMap(([key, entry]): [string, PdfObject][] =>
    entry === undefined ? [] : [[key, toLibraryObject(entry, referenceTo)]],
  )
  return new PdfDict(fields)
}

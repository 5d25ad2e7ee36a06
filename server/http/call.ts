import type { Readable } from 'node:stream'
import type { Check } from '@/core/values/checks'
import type { Access } from '../access/access'
import type { Converter } from '../conversions/converter'
import type { Database } from '../database/database'
import type { Role } from '../database/tables'
import type { MarkupWriter } from '../documents/markup-writer'
import type { FileAddresses } from '../files/addresses'
import type { PagePictures } from '../files/page-pictures'
import type { FileStore } from '../files/store'
import type { Tokens } from '../identity/tokens'
import type { Settings } from '../settings'
import { ApiFailure, invalid } from './failures'
import { createJsonGuard, MOST_VALUES } from './json-guard'
import { holdBody } from './large-bodies'
import { createLimit } from './limits'

/** What all calls work with */
export interface Services {
  readonly db: Database
  readonly settings: Settings
  readonly tokens: Tokens
  readonly files: FileStore
  readonly addresses: FileAddresses
  readonly pictures: PagePictures
  readonly converter: Converter
  readonly writeMarkups: MarkupWriter
}

/** Who calls, as the token says */
export interface Caller {
  readonly id: string
  /** Came by a link, and has no e-mail address */
  readonly isAnonymous: boolean
  /** Ends with the sign-in that it belongs to */
  readonly sessionId: string
  readonly scopes: ReadonlySet<string>
}

export interface Call extends Services {
  readonly request: Request
  /** Its body, without the detour through `request.body`, which costs a large file or hundreds of small calls dearly */
  readonly incoming: Readable
  readonly params: Readonly<Record<string, string>>
  readonly query: URLSearchParams
  /** The address that the call came from; empty where a proxy keeps it to itself */
  readonly address: string
}

export type AccountCall = Call & { readonly caller: Caller }
export type DocumentCall = AccountCall & { readonly access: Access }

type Run<C> = (call: C) => Promise<unknown>

/** A route with who may call it. Whoever leaves that out has no call to work with. */
export type Route =
  | { readonly who: 'unasked'; readonly run: Run<Call> }
  | { readonly who: 'everybody'; readonly run: Run<Call & { readonly caller: Caller | null }> }
  | { readonly who: 'account' | 'named'; readonly run: Run<AccountCall> }
  | { readonly who: Role; readonly run: Run<DocumentCall> }

/** For addresses that carry their right themselves: a token that comes along says nothing. */
export const withoutToken = (run: Run<Call>): Route => ({ who: 'unasked', run })
export const forEverybody = (run: Run<Call & { readonly caller: Caller | null }>): Route => ({ who: 'everybody', run })
/** Anonymous accounts, too */
export const forAccounts = (run: Run<AccountCall>): Route => ({ who: 'account', run })
export const forNamed = (run: Run<AccountCall>): Route => ({ who: 'named', run })
/** Of the document in the address: whoever has at least this role */
export const forDocument = (role: Role, run: Run<DocumentCall>): Route => ({ who: role, run })

/** "GET /api/v1/documents/:documentId" */
export type Routes = Readonly<Record<string, Route>>

const MAX_BODY = 256 * 2 ** 10
/** For lists of pages: a document may have thousands. */
export const MAX_PAGES_BODY = 10 * 2 ** 20

/** Keeping many values takes several times as long as reading them, and holds up whoever works on the same document. */
const valuesOfOne = createLimit(MOST_VALUES, 10)

type Sent = Pick<Call, 'request' | 'incoming' | 'address'> & { readonly caller?: Caller | null }

async function readText({ request, incoming, caller, address }: Sent, limit: number): Promise<string> {
  const [decoder, countValues, person] = [new TextDecoder(), createJsonGuard(), caller?.id ?? address]
  let [text, size, values] = ['', 0, 0]
  let refusal: ApiFailure | undefined
  for await (const chunk of incoming as AsyncIterable<Buffer>) {
    // Whoever is interrupted doesn't hear the answer: the rest is read, too, and forgotten.
    if (refusal) continue
    size += chunk.byteLength
    values = countValues(chunk)
    if (size > limit || values > MOST_VALUES) refusal = invalid('The request is too large.', { errorCode: 'Invalid' })
    else if (size > MAX_BODY && !holdBody(request, person, size)) refusal = new ApiFailure(429, {}, { retryAfter: 10 })
    text = refusal ? '' : text + decoder.decode(chunk, { stream: true })
  }
  if (refusal) throw refusal
  // Many anonymous accounts may be one person; everybody else in an office or a class has an account of their own.
  const senders = caller && !caller.isAnonymous ? [caller.id] : new Set([person, address])
  if (size > MAX_BODY) for (const sender of senders) valuesOfOne.take(sender, values)
  return text + decoder.decode()
}

/** The body of a call, if it is what the check wants */
export async function readBody<T>(call: Sent, check: Check, limit = MAX_BODY): Promise<T> {
  let body: unknown
  try {
    body = JSON.parse(await readText(call, limit))
  } catch (failure) {
    if (failure instanceof SyntaxError) throw invalid('The request is not JSON.')
    throw failure
  }
  if (!check(body)) throw invalid('The request has another form than expected.')
  return body as T
}

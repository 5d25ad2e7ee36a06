import { sql } from 'kysely'
import { newId } from '@/core/values/ids'
import { createFirstToolbar } from '../collections/toolbar-routes'
import type { Database, Queries } from '../database/database'
import { cleanText } from '../database/json'
import { ApiFailure } from '../http/failures'
import { createLimit } from '../http/limits'
import { hashPassword, isPassword } from './secrets'

interface NewAccount {
  readonly email: string
  readonly password: string
  readonly firstName: string
  readonly lastName: string
}

export const EMAIL_TAKEN = 'Account with this email already exists'
const EMAIL = /^[^\s@]{1,64}@[^\s@.]+(\.[^\s@.]+)*$/
/** Mail programs read a name, a comment or a second address out of it. */
const READ_OTHERWISE = /["<>(),;:\\[\]]/
const MIN_PASSWORD = 8
const MAX_PASSWORD = 200

export const isEmail = (text: string): boolean => text.length <= 254 && EMAIL.test(text) && !READ_OTHERWISE.test(text)

/** Of a row with an e-mail address: nobody has to remember which letters were large. */
export const hasEmail = (email: string) => sql<boolean>`lower(email) = ${email.toLowerCase()}`

export function checkNewPassword(password: string): void {
  if (password.length >= MIN_PASSWORD && password.length <= MAX_PASSWORD) return
  throw new ApiFailure(400, { errorMessage: `The password needs at least ${MIN_PASSWORD} characters.` })
}

export const isDuplicate = (failure: unknown) => (failure as { code?: string } | null)?.code === '23505'

export async function register(db: Database, account: NewAccount, address: string): Promise<string> {
  const { email, firstName, lastName } = account
  const [id, password] = [newId(), await hashPassword(account.password, address)]
  try {
    await db.transaction().execute(async (transaction) => {
      const user = { id, email, password, given_name: cleanText(firstName), family_name: cleanText(lastName) }
      await transaction.insertInto('users').values(user).execute()
      await createFirstToolbar(transaction, id)
    })
  } catch (failure) {
    if (isDuplicate(failure)) throw new ApiFailure(400, { errorMessage: EMAIL_TAKEN, propertyName: 'email' })
    throw failure
  }
  return id
}

const guessesForOne = createLimit(10, 15 * 60)
/** Whoever tries one password with every account. Many people may share an address, so only wrong ones count. */
const guessesFromOne = createLimit(100, 15 * 60)

/** The id of the account whose password this is. So that nobody finds it by trying, `address` tells who asks. */
export async function requirePassword(db: Queries, email: string, password: string, address: string): Promise<string> {
  const attempt = `${email.toLowerCase()} ${address}`
  guessesFromOne.take(address)
  guessesForOne.take(attempt)
  const user = await db.selectFrom('users').select(['id', 'password']).where(hasEmail(email)).executeTakeFirst()
  if (!(await isPassword(password, user?.password, address)) || !user)
    throw new ApiFailure(400, { errorMessage: 'The e-mail address or the password is wrong.' })
  guessesFromOne.giveBack(address)
  guessesForOne.forget(attempt)
  return user.id
}

/** What was wrong with a form, for the person who filled it in */
export function failureText(failure: unknown): string | undefined {
  if (!(failure instanceof ApiFailure)) throw failure
  if (failure.status === 429) return 'Too many attempts. Please wait a quarter of an hour.'
  return failure.error.errorMessage
}

import { createCipheriv, createDecipheriv, createHash, randomBytes, scrypt, timingSafeEqual } from 'node:crypto'
import { chmodSync, existsSync, linkSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { promisify } from 'node:util'
import { createFairQueue } from '../files/fair-queue'

const derive = promisify(scrypt) as (
  password: string,
  salt: Buffer,
  length: number,
  options: { N: number; r: number; p: number; maxmem: number },
) => Promise<Buffer>

const COST = { N: 2 ** 17, r: 8, p: 1, maxmem: 2 ** 28 }
/**
 * Each takes 128 MB for a moment, and one of the four threads that also read files: with all of them busy, no page would
 * come as long as somebody guesses passwords.
 */
const inTurn = createFairQueue({ most: 2, share: 2 })

/** Whoever asks from one address for hundreds waits for them alone. */
const deriveInTurn = (password: string, salt: Buffer, address: string): Promise<Buffer> =>
  inTurn(address, () => derive(password.normalize('NFKC'), salt, 32, COST))

export async function hashPassword(password: string, address: string): Promise<string> {
  const salt = randomBytes(16)
  return `${salt.toString('base64url')}.${(await deriveInTurn(password, salt, address)).toString('base64url')}`
}

/** Takes as long for an e-mail address that nobody has: the time would tell. */
export async function isPassword(
  password: string,
  stored: string | null | undefined,
  address: string,
): Promise<boolean> {
  const [salt = '', hash = ''] = (stored ?? `${randomBytes(16).toString('base64url')}.`).split('.')
  const derived = await deriveInTurn(password, Buffer.from(salt, 'base64url'), address)
  const expected = Buffer.from(hash, 'base64url')
  return expected.length === derived.length && timingSafeEqual(derived, expected)
}

/** Links end with it: some mail programs would leave out a "-" there. */
export const newSecret = (): string => randomBytes(16).toString('hex')
/** For what is long and random already: nobody can guess it from its hash. */
export const hashSecret = (secret: string): Buffer => createHash('sha256').update(secret).digest()

/** Somebody may have opened all of the folder to everybody. What belongs to somebody else stays as it is. */
export function makePrivate(path: string, mode: number): void {
  try {
    chmodSync(path, mode)
  } catch {}
}

/** A secret that all servers with this folder have in common. Whichever starts first makes it, whole or not at all. */
export function keepSecret(file: string, make: () => string | Buffer): Buffer {
  if (!existsSync(file)) {
    const own = `${file}.${randomBytes(6).toString('hex')}`
    writeFileSync(own, make(), { mode: 0o600 })
    try {
      linkSync(own, file)
    } catch {
      // Another server was quicker, or a file can have no second name here, as on many network drives.
      if (!existsSync(file)) renameSync(own, file)
    }
    rmSync(own, { force: true })
  }
  makePrivate(file, 0o600)
  return readFileSync(file)
}

/** For what must be read again, but not by whoever has a copy of the database */
export function createSeal(key: Buffer) {
  return {
    seal(text: string): string {
      const nonce = randomBytes(12)
      const cipher = createCipheriv('aes-256-gcm', key, nonce)
      const sealed = Buffer.concat([cipher.update(text, 'utf8'), cipher.final()])
      return Buffer.concat([nonce, cipher.getAuthTag(), sealed]).toString('base64url')
    },
    open(sealed: string): string {
      const bytes = Buffer.from(sealed, 'base64url')
      const decipher = createDecipheriv('aes-256-gcm', key, bytes.subarray(0, 12))
      decipher.setAuthTag(bytes.subarray(12, 28))
      return decipher.update(bytes.subarray(28), undefined, 'utf8') + decipher.final('utf8')
    },
  }
}

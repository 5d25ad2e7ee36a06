import { createHmac, randomBytes } from 'node:crypto'
import { hashSecret } from '../identity/secrets'
import type { Settings } from '../settings'

type Keys = Pick<Settings, 'key'>

/** A share link is shown again and again, but its token isn't in the database: it is made from a seed there and our key. */
const linkToken = ({ key }: Keys, seed: Buffer): string =>
  createHmac('sha256', key('share links')).update(seed).digest('base64url')

/** Of an invitation that its sender has given a name */
export const invitationToken = ({ key }: Keys, name: string): string =>
  createHmac('sha256', key('invitations')).update(name).digest('base64url')

export function newLink(settings: Keys) {
  const seed = randomBytes(16)
  return { seed, token_hash: hashSecret(linkToken(settings, seed)) }
}

export const linkAddress = (settings: Settings, seed: Buffer): string =>
  `${settings.publicUrl}/documents/links/${linkToken(settings, seed)}/consume`

import { sql } from 'kysely'
import type { Queries } from '../database/database'
import type { Settings } from '../settings'
import { hashSecret } from './secrets'

export const PICTURES_OF_PEOPLE = '/files/people/'

const START = 'avatar-'

export const avatarFileId = (secret: string): string => `${START}${hashSecret(secret).toString('hex')}`
/** Everybody may see it, so nobody else chooses such an id. */
export const isAvatarFile = (id: string): boolean => id.startsWith(START)

/** Profiles hold whole addresses, for others keep them. They follow the server when it gets another name. */
export async function moveAvatars(db: Queries, { publicUrl }: Pick<Settings, 'publicUrl'>): Promise<void> {
  const start = `${publicUrl}${PICTURES_OF_PEOPLE}`
  await sql`update users set avatar = ${start} || split_part(avatar, ${PICTURES_OF_PEOPLE}, 2)
    where avatar like ${`%${PICTURES_OF_PEOPLE}%`} and not starts_with(avatar, ${start})`.execute(db)
}

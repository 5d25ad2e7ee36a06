import { existsSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { tryDatabase } from './database/database'
import { freePort, type OwnDatabase, startDatabase } from './database/postgres'
import { isNoRoom } from './http/failures'
import { tryMailServer } from './mail/delivery'
import { startServer } from './server'
import { reasonOf, WrongSetting } from './setting-rules'
import { findDoubts, readSettings, type Settings } from './settings'

/** Whoever starts the server reads one line about a wrong setting. What else is thrown may hold passwords in its fields. */
function end(failure: Error): never {
  if (isNoRoom(failure)) console.error('The disk is full.')
  else console.error(failure instanceof WrongSetting ? failure.message : failure.stack)
  process.exit(1)
}

/** Without it, a database that the folder has from before would come in its place, and lack all newer documents. */
const elsewhereNote = ({ dataFolder }: Settings) => join(dataFolder, 'database-is-elsewhere')

async function findDatabase(settings: Settings): Promise<OwnDatabase> {
  const { databaseUrl, dataFolder } = settings
  if (!databaseUrl) {
    const note = elsewhereNote(settings)
    if (!existsSync(note)) return startDatabase(dataFolder)
    const what = `it was set when the server last ran here. Set it again, or delete ${note} to go on without that database and its documents`
    throw new WrongSetting('DATABASE_URL', what)
  }
  await tryDatabase(databaseUrl).catch((failure) => {
    throw new WrongSetting('DATABASE_URL', reasonOf(failure))
  })
  return { url: databaseUrl, stop: async () => undefined }
}

async function start() {
  const port = process.env.PORT === '0' ? String(await freePort()) : process.env.PORT
  const settings = readSettings({ ...process.env, PORT: port })
  const database = await findDatabase(settings)
  const server = await startServer(settings, database.url).catch(async (failure) => {
    await database.stop()
    throw failure
  })
  // Only once it runs, and never in its way: the disk may be full, or the note somebody else's.
  if (settings.databaseUrl) await writeFile(elsewhereNote(settings), '').catch(() => undefined)
  return { settings, database, server }
}

const { settings, database, server } = await start().catch(end)
/** For a page that is served by somebody else */
export const { environment } = server
// What somebody's request has left behind concerns nobody else. What is thrown may have stopped halfway: it ends us.
process.on('unhandledRejection', (failure) => console.error('Nobody waited for this:', failure))

let isStopping = false
async function stop() {
  if (isStopping) return
  isStopping = true
  await server.stop()
  await database.stop()
  process.exit(0)
}
// The last of them comes when the terminal is closed: the database would outlive it.
for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) process.on(signal, stop)
// Whoever started us has ended, and would find the port taken next time.
process.on('disconnect', stop)
// It may have done so while we were starting.
if (process.connected === false) await stop()

process.send?.('ready')
for (const doubt of findDoubts(settings)) console.warn(doubt)
console.log(`Quillory PDF is ready at ${settings.publicUrl}/`)
void tryMailServer(settings)

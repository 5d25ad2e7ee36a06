import { freePort, startDatabase } from './database/postgres'
import { startServer } from './server'
import { readSettings } from './settings'

const port = process.env.PORT === '0' ? await freePort() : process.env.PORT
const settings = readSettings({ ...process.env, PORT: port === undefined ? undefined : String(port) })
const own = settings.databaseUrl ? undefined : await startDatabase(settings.dataFolder)
const server = await startServer(settings, settings.databaseUrl ?? own?.url ?? '').catch(
  async (failure: Error & { code?: string }) => {
    await own?.stop()
    if (failure.code !== 'EADDRINUSE') throw failure
    console.error(`The port ${settings.port} is taken, perhaps by this program. Name another one in the setting PORT.`)
    process.exit(1)
  },
)
/** For a page that is served by somebody else */
export const { environment } = server
// What somebody's request has left behind concerns nobody else. What is thrown may have stopped halfway: it ends us.
process.on('unhandledRejection', (failure) => console.error('Nobody waited for this:', failure))
process.send?.('ready')
// Encrypted connections end at a proxy: without its word, all people would count as one.
if (settings.publicUrl.startsWith('https:') && !settings.isBehindProxy)
  console.warn(
    'Set BEHIND_PROXY=1 if a proxy in front of this server sends X-Forwarded-For: attempts are limited by address.',
  )
console.log(`Quillory PDF is ready at ${settings.publicUrl}/`)

let isStopping = false
async function stop() {
  if (isStopping) return
  isStopping = true
  await server.stop()
  await own?.stop()
  process.exit(0)
}
process.on('SIGINT', stop)
process.on('SIGTERM', stop)
// Whoever started us has ended, and would find the port taken next time.
process.on('disconnect', stop)

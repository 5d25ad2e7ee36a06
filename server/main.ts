import { freePort, startDatabase } from './database/postgres'
import { startServer } from './server'
import { readSettings } from './settings'

const port = process.env.PORT === '0' ? await freePort() : process.env.PORT
const settings = readSettings({ ...process.env, PORT: port === undefined ? undefined : String(port) })
const own = settings.databaseUrl ? undefined : await startDatabase(settings.dataFolder)
const server = await startServer(settings, settings.databaseUrl ?? own?.url ?? '')
/** For a page that is served by somebody else */
export const { environment } = server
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

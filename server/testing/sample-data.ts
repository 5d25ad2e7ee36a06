import { newId } from '@/core/values/ids'
import { openDatabase } from '../database/database'
import { startDatabase } from '../database/postgres'
import { readSettings } from '../settings'
import { share, upload } from './documents'
import { createCaller, signIn, TEST_PASSWORD } from './test-server'

// People to try things with, on a server that runs already: nobody gets them unasked.
const settings = readSettings(process.env)
const { publicUrl, clientId, dataFolder, databaseUrl } = settings
const enter = async (name: string) =>
  createCaller(publicUrl, (await signIn(publicUrl, clientId, `${name}@sample.example`)).access_token)

const [ada, ben] = [await enter('ada'), await enter('ben')]
await enter('cleo')
const document = await upload(ada, 'A plan for everybody')
await ben('GET', `/api/v1/documents/links/${await share(ada, document.id, 'Collaborator', true)}`)

const db = await openDatabase(databaseUrl ?? (await startDatabase(dataFolder)).url)
const people = await db.selectFrom('users').select(['id', 'email']).where('email', 'like', '%@sample.example').execute()
const organization = newId()
await db.insertInto('organizations').values({ id: organization, name: 'Sample & Partners' }).execute()
const roles = new Map([
  ['ada@sample.example', 2],
  ['ben@sample.example', 0],
])
for (const { id, email } of people) {
  const role = roles.get(email ?? '')
  if (role !== undefined)
    await db.insertInto('members').values({ organization_id: organization, user_id: id, role }).execute()
}
await db.destroy()
console.log(`ada, ben and cleo@sample.example can sign in with "${TEST_PASSWORD}". Cleo has no documents.`)
process.exit(0)

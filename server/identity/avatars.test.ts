import { expect, it } from 'vitest'
import { createCaller, signIn, startTestServer } from '../testing/test-server'
import { avatarFileId } from './avatars'

const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAQAAAC1HAwCAAAAC0lEQVR42mNk+A8AAQUBAScY42YAAAAASUVORK5CYII=',
  'base64',
)

it('keeps the pictures of people when the server gets another address', async () => {
  const server = await startTestServer()
  const ann = await server.register('ann')
  const form = new FormData()
  form.set('file', new Blob([PICTURE], { type: 'image/png' }), 'me.png')
  expect(await ann('PUT', '/api/v1/users/me/avatar', form)).toMatchObject({ status: 200 })
  // What everybody may see is there for nothing else.
  expect(await ann('POST', `/api/v1/resources/${avatarFileId('word')}`, form)).toMatchObject({ status: 400 })
  const publicUrl = server.url.replace('localhost', '127.0.0.1')
  await server.restart(undefined, { publicUrl })
  const { access_token: token } = await signIn(publicUrl, server.settings.clientId, 'ann@test.example', false)
  const { avatar } = (await createCaller(publicUrl, token)('GET', '/identity/api/v2/profile')).body
  expect(avatar).toMatch(publicUrl)
  expect(await (await fetch(avatar)).bytes()).toEqual(new Uint8Array(PICTURE))
  await server.stop()
})

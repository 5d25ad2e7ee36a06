// Serves the application from its sources, beside the server; changes of the page show at once.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--config', 'server/vite.config.ts', '--logLevel', 'warn'])
const [port, serverPort] = [process.env.PORT ?? '5173', process.env.SERVER_PORT ?? '4174']
Object.assign(process.env, { PORT: serverPort, PUBLIC_URL: `http://localhost:${port}` })
const { environment } = await import('../build/server/main.js')
const { createServer } = await import('vite')
const services = ['/api', '/accounts', '/identity', '/.well-known', '/files', '/organizations', '/outbox']
const server = await createServer({
  server: {
    port: Number(port),
    strictPort: true,
    proxy: Object.fromEntries(services.map((path) => [path, { target: `http://localhost:${serverPort}`, ws: true }])),
  },
  plugins: [
    {
      name: 'environment',
      transformIndexHtml: () => [
        { tag: 'script', children: `window.customEnv=${JSON.stringify(environment)}`, injectTo: 'head-prepend' },
      ],
    },
  ],
})
await server.listen()
server.printUrls()

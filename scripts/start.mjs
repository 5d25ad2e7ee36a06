// Builds the application and serves it on this machine.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
const { preview } = await import('vite')
const server = await preview({ preview: { port: Number(process.env.PORT ?? 4173) } })
console.log(`Quillory PDF is ready at ${server.resolvedUrls?.local[0]}`)

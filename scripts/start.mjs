// Builds the application and serves it on this machine.
import { ensurePackages, run } from './prepare.mjs'

ensurePackages()
run('node', ['node_modules/vite/bin/vite.js', 'build', '--logLevel', 'warn'])
const { preview, runnerImport } = await import('vite')
const { module: settings } = await runnerImport('./src/core/platform/environment.ts')
const { module: policy } = await runnerImport('./src/core/platform/content-policy.ts')
// The page sets the same rules for itself. Only a header holds in workers, too, and keeps other sites from framing it.
const headers = {
  'Content-Security-Policy': `${policy.contentPolicy(settings.appConfig)}; frame-ancestors 'self'`,
}
const server = await preview({ preview: { port: Number(process.env.PORT ?? 4173), headers } })
console.log(`Quillory PDF is ready at ${server.resolvedUrls?.local[0]}`)

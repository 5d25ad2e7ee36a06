import { availableParallelism, loadavg } from 'node:os'
import { playwright } from '@vitest/browser-playwright'
import { defineConfig, mergeConfig } from 'vitest/config'
import { findChromium, leanChromium } from './scripts/chromium.mjs'
import { keptModules, packagesOfThePage } from './scripts/test-modules.mjs'
import { SERVER_WORD } from './src/core/platform/server-word.ts'
import viteConfig from './vite.config.ts'

/** How many times as long everything takes because of what the machine does besides, as far as it shows before the start. */
const slowness = Math.max(1, (loadavg()[0] ?? 0) / availableParallelism())
const longestWait = 90_000 * slowness

const CONVERSIONS = 'server/conversions/conversions.test.ts'

export default mergeConfig(
  viteConfig,
  defineConfig({
    plugins: [keptModules],
    // What a test asks of its own address counts as the server's answer.
    server: { headers: { [SERVER_WORD.name]: SERVER_WORD.value } },
    optimizeDeps: { include: packagesOfThePage(), noDiscovery: true },
    test: {
      // Ends what hangs, and nothing that a busy machine is slow to finish. No test has a limit of its own.
      testTimeout: 300_000 * slowness,
      hookTimeout: 300_000 * slowness,
      provide: { longestWait },
      expect: { poll: { timeout: longestWait } },
      setupFiles: ['vitest.setup.ts'],
      // Only what is slow by far: most tests of the page wait for a browser.
      slowTestThreshold: 10_000,
      projects: [
        {
          extends: true,
          test: {
            name: 'node',
            include: ['{src,server}/**/*.test.ts'],
            exclude: ['**/*.browser.test.ts', CONVERSIONS],
            benchmark: { include: ['bench/**/*.node.bench.ts'] },
            environment: 'node',
            // A benchmark measures the memory of its process: each file gets its own.
            isolate: process.env.NODE_ENV === 'production',
          },
        },
        // The office program has a limited time, which it would exceed beside all others.
        {
          extends: true,
          test: {
            name: 'conversions',
            include: [CONVERSIONS],
            benchmark: { include: [] },
            sequence: { groupOrder: 1 },
          },
        },
        {
          extends: true,
          test: {
            name: 'chromium',
            include: ['src/**/*.browser.test.{ts,tsx}'],
            benchmark: { include: ['bench/**/*.bench.{ts,tsx}'], exclude: ['**/*.node.bench.ts'] },
            // Frames can't be measured while the benchmarks of the server are at work beside them.
            sequence: { groupOrder: process.env.NODE_ENV === 'production' ? 1 : 0 },
            browser: {
              enabled: true,
              headless: true,
              screenshotFailures: false,
              instances: [{ browser: 'chromium' }],
              provider: playwright({
                launchOptions: { executablePath: findChromium(), args: leanChromium },
                contextOptions: { permissions: ['clipboard-read', 'clipboard-write'] },
              }),
            },
          },
        },
      ],
    },
  }),
)

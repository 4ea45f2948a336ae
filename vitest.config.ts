import { defineConfig, mergeConfig } from 'vitest/config'
import app from './vite.config.ts'

const pages = 'app/**/*.page.test.ts'

export default defineConfig(env =>
  mergeConfig(
    app(env),
    defineConfig({
      test: {
        // a busy machine takes its time; nothing waits longer than it must
        testTimeout: 300_000,
        hookTimeout: 300_000,
        // Vant's components import style sheets, which Node cannot; a second window of the app has a Pinia of its own
        server: { deps: { inline: [/vant/, /pinia/] } },
        projects: [
          {
            extends: true,
            test: {
              name: 'logic',
              include: ['{app,core,server,journeys}/**/*.test.ts'],
              exclude: [pages],
              environment: 'node',
            },
          },
          { extends: true, test: { name: 'pages', include: [pages], environment: 'happy-dom' } },
        ],
      },
    }),
  ),
)

import { fileURLToPath } from 'node:url'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: fileURLToPath(new URL('.', import.meta.url)),
  base: './',
  plugins: [react(), tailwind()],
  resolve: {
    alias: {
      // For a browser it decodes "&amp;" by way of `innerHTML`, which an installed app refuses.
      'decode-named-character-reference': fileURLToPath(
        import.meta.resolve('decode-named-character-reference'),
      ),
    },
  },
  define: {
    PELMORIA_DOWNLOAD_PAGE: JSON.stringify(process.env.PELMORIA_DOWNLOAD_PAGE ?? ''),
    PELMORIA_AGENT_DOWNLOADS: JSON.stringify(process.env.PELMORIA_AGENT_DOWNLOADS ?? ''),
    PELMORIA_AGENT_INSTALLER_SHA256: JSON.stringify(process.env.PELMORIA_AGENT_INSTALLER_SHA256 ?? ''),
  },
  build: {
    rolldownOptions: {
      checks: { bundlerTimings: false }, // a slow PC is nothing to warn the person of
      // The node-graph view brings a directive for a compiler that has already run.
      onLog: (level, log, show) => {
        if (log.code !== 'MODULE_LEVEL_DIRECTIVE') show(level, log)
      },
      output: {
        // Three large files for the start of a page, since the browser reads several at the same time, but takes long
        // over each file of an installed app.
        codeSplitting: {
          groups: [
            { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
            // Only what the first screen needs: a package of a lazy screen loads with that screen.
            { name: 'packages', test: /node_modules/, tags: ['$initial'] },
            { name: 'start', tags: ['$initial'] },
          ],
        },
      },
    },
  },
})

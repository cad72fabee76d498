import { fileURLToPath } from 'node:url'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig, type Plugin } from 'vite'

/** Moves the references to the built files behind the first screen, which would otherwise wait for them. */
const firstScreenBeforeFiles: Plugin = {
  name: 'first-screen-before-files',
  transformIndexHtml: {
    order: 'post',
    handler: (html) => {
      const place = "<!-- The application's files -->"
      if (!html.includes(place)) return html
      const files = html.match(/<(script|link) [^>]*crossorigin[^>]*>(<\/script>)?/g) ?? []
      return files.reduce((rest, file) => rest.replace(file, ''), html).replace(place, () => files.join('\n'))
    },
  },
}

export default defineConfig({
  root: fileURLToPath(new URL('.', import.meta.url)),
  base: './',
  plugins: [react(), tailwind(), firstScreenBeforeFiles],
  resolve: {
    alias: {
      // The package's version for browsers decodes "&amp;" with `innerHTML`, which an installed app forbids.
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
      // Hides a warning: the node-graph library has a directive for a compiler that has already run.
      onLog: (level, log, show) => {
        if (log.code !== 'MODULE_LEVEL_DIRECTIVE') show(level, log)
      },
      output: {
        // The browser is slow to load each file of an installed app, so there are few: three large ones for the start
        // of a page, which it reads in parallel, and one for the small parts that later screens have in common.
        codeSplitting: {
          groups: [
            { name: 'react', test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
            // Only what the first screen needs: a package of a lazy screen loads with that screen.
            { name: 'packages', test: /node_modules/, tags: ['$initial'] },
            { name: 'start', tags: ['$initial'] },
            { name: 'kit', test: /lucide|[\\/](kit|contract[\\/]src)[\\/]/, minShareCount: 2 },
          ],
        },
      },
    },
  },
})

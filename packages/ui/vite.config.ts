import { fileURLToPath } from 'node:url'
import tailwind from '@tailwindcss/vite'
import react from '@vitejs/plugin-react'
import { defineConfig } from 'vite'

export default defineConfig({
  root: fileURLToPath(new URL('.', import.meta.url)),
  base: './',
  plugins: [react(), tailwind()],
  define: {
    PELMORIA_DOWNLOAD_PAGE: JSON.stringify(process.env.PELMORIA_DOWNLOAD_PAGE ?? ''),
    PELMORIA_AGENT_DOWNLOADS: JSON.stringify(process.env.PELMORIA_AGENT_DOWNLOADS ?? ''),
    PELMORIA_AGENT_INSTALLER_SHA256: JSON.stringify(process.env.PELMORIA_AGENT_INSTALLER_SHA256 ?? ''),
  },
  build: {
    rolldownOptions: {
      // The node-graph view brings a directive for a compiler that has already run.
      onLog: (level, log, show) => {
        if (log.code !== 'MODULE_LEVEL_DIRECTIVE') show(level, log)
      },
      output: {
        // The browser reads several files at the same time, so the window is there sooner than with a single one.
        codeSplitting: {
          groups: [
            { name: 'react', test: /node_modules\/(react|react-dom|scheduler)\// },
            // Apart from the other packages, which the approval pop-up does not need.
            { name: 'icons', test: /node_modules\/lucide-react\//, tags: ['$initial'] },
            // Only what the first screen needs: a package of a lazy screen loads with that screen.
            { name: 'packages', test: /node_modules/, tags: ['$initial'] },
          ],
        },
      },
    },
  },
})

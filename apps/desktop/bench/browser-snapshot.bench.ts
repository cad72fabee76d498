// What the snapshot tool costs beyond the script that reads the page, in a headless browser.
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { Client } from '@modelcontextprotocol/sdk/client/index.js'
import { InMemoryTransport } from '@modelcontextprotocol/sdk/inMemory.js'
import { startShop } from '@pelmoria/stand-ins/shop'
import { BrowserHost } from '../src/main/browser/browser-host'
import { SNAPSHOT_JS, VAULT_WORLD } from '../src/main/browser/page-scripts'
import { AllowedSites } from '../src/main/browser/tools/allowed-sites'
import { BrowserTools } from '../src/main/browser/tools/browser-tools'
import { FilledSecrets } from '../src/main/browser/tools/filled-secrets'
import { applicationIcon } from '../src/main/icons'
import { createDesktopPlatform } from '../src/main/platform'

const shop = await startShop()
const rowHtml = (_: unknown, n: number) =>
  `<li><a href="/${n}">재료 ${n}</a><span>한 봉지에 ${n}원</span><input aria-label="수량"><button>담기</button></li>`
// Each row holds five elements: the list item, its link, the text, the field and the button. 1,000
// rows therefore give the 5,000 elements in the case's name.
shop.pages['/list'] = `<main><ul>${Array.from({ length: 1000 }, rowHtml).join('')}</ul></main>`

const folder = mkdtempSync(path.join(tmpdir(), 'pelmoria-bench-'))
writeFileSync(path.join(folder, 'index.html'), '<!doctype html>')
const name = 'pelmoria'
const platform = createDesktopPlatform(
  {
    name,
    version: '1',
    packaged: false,
    data: path.join(folder, 'data'),
    resources: folder,
    pages: folder,
    icon: applicationIcon,
    bridge: () => {},
  },
  { env: { ...process.env, ...shop.env, XDG_DATA_HOME: folder }, exit: () => {} },
)
await platform.start({ headless: true })
const window = await platform.openWindow({
  page: 'index.html',
  title: name,
  width: 1280,
  height: 820,
  background: '#ffffff',
})
await window.loaded
const views = platform.webViews(() => window, {
  partition: 'bench',
  permit: async () => false,
  onDownload: () => {},
})
const host = new BrowserHost({ createView: () => views.create(), emit: () => {} })
await host.aiNavigate('a', `${shop.url}/list`)

// Measures the slower case: after a password was filled in, every snapshot also searches for it.
const filled = new FilledSecrets()
// None of the rows above contains this text, so the search looks for something that the list does
// not show.
filled.add('a', 'password', 'salt bread!42')
const { instance } = await new BrowserTools(
  host,
  filled,
  async (text) => text,
  new AllowedSites(),
).browserMcpFor('a')
const [serverEnd, clientEnd] = InMemoryTransport.createLinkedPair()
const client = new Client({ name: 'bench', version: '1' })
// Both ends connect at once because the client's `connect` ends only after the server has answered
// its handshake. Awaiting the client first would wait forever.
await Promise.all([instance.connect(clientEnd), client.connect(serverEnd)])

export const close = async () => {
  await Promise.all([platform.quit(), shop.close()])
  // Comes after the platform has quit, because the application's data lies in this folder. `force`
  // accepts a folder that is already gone, and `maxRetries` tries again while entries are still
  // busy.
  rmSync(folder, { recursive: true, force: true, maxRetries: 3 })
}

export default {
  'snapshot of a page with 5,000 elements, against its reader alone': {
    aim: 3,
    async run() {
      // A tool that fails may report that inside a normal result instead of throwing. The text is
      // therefore checked for a late marker, so that an error or a cut-off snapshot does not count
      // as a fast one.
      const answer = JSON.stringify(await client.callTool({ name: 'browser_snapshot', arguments: {} }))
      if (!answer.includes('[300]')) throw new Error(answer)
    },
    // Runs in the same page `a` that the tools were created for, so both sides read the same
    // document.
    against: () => host.aiContents('a').run(SNAPSHOT_JS, { world: VAULT_WORLD }),
  },
}

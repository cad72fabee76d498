// An agent requests and uses a secret in the started application, with the real agent program and the real keychain.
import { readdirSync, readFileSync, writeFileSync } from 'node:fs'
import path from 'node:path'
import { tempFolderOutsideGit } from '@pelmoria/engine/testing/temp-db'
import { testWith } from '@pelmoria/engine/testing/test-with'
import { expect } from 'vitest'
import { openWithAgent } from './support/agent-application'
import { KEYCHAIN_NEEDS, sessionBus } from './support/secret-service'
import { APPLICATION_NEEDS } from './support/started-application'
import { SCREEN_NEEDS } from './support/virtual-screen'

/**
 * The model is scripted to ask for a secret and then to run a script with it, while the test plays
 * the person who fills in the card and approves the run. Afterwards the value is searched for in
 * the page, the model's requests, the program's output and the files on disk.
 */
const test = testWith(...SCREEN_NEEDS, ...APPLICATION_NEEDS, ...KEYCHAIN_NEEDS)

const SECRET = 'kakao-7f3a9c1e5b'

test('the person types a missing secret into the card, and the agent runs a script with it', async () => {
  const folder = tempFolderOutsideGit()
  const script = path.join(folder, 'map.mjs')
  // Printing the length beside the value shows later that the script had the real value, even
  // though the value itself is replaced in the output.
  writeFileSync(script, 'console.log(process.env.KAKAO_KEY, process.env.KAKAO_KEY.length)')
  const request = {
    tool: 'mcp__pelmoria-vault__secret_request',
    input: { name: 'kakao', kind: 'token', fields: ['KAKAO_KEY'], note: '지도를 그릴 때 써요' },
  }
  const run = {
    tool: 'mcp__pelmoria-vault__secret_run',
    input: { argv: ['node', script], env: ['kakao.KAKAO_KEY'] },
  }
  const bus = await sessionBus()
  await bus.startKeychain()
  const { application, model, page } = await openWithAgent(
    folder,
    {
      지도: [request, run, '지도를 그렸어요.'],
      다시: [run, '다시 그렸어요.'],
    },
    { env: bus.env },
  )
  const say = async (text: string) => {
    // The stop button disappears when the turn before has ended.
    await page.getByRole('button', { name: '멈추기', exact: true }).waitFor({ state: 'detached' })
    await page.getByRole('textbox', { name: '메시지 입력' }).fill(text)
    await page.keyboard.press('Enter')
  }

  await say('지도')
  const requestCard = page.getByRole('region', { name: '승인 요청 · 비밀 보관함에 값을 넣어 줄래요?' })
  await requestCard.getByText('이유: 지도를 그릴 때 써요').waitFor()
  await requestCard.getByLabel('KAKAO_KEY', { exact: true }).fill(SECRET)
  await requestCard.getByRole('button', { name: '보관함에 저장' }).click()
  // The second run repeats the same script and arguments, so it must go through without another
  // card.
  await page.getByRole('button', { name: '항상 허용 — 이 스크립트를 이 인자로' }).click()
  await page.getByText('지도를 그렸어요.').waitFor()
  await say('다시')
  await page.getByText('다시 그렸어요.').waitFor()

  expect(await page.content()).not.toContain(SECRET)
  const heard = JSON.stringify(model.requests.at(-1))
  expect(heard).toContain('saved: kakao (KAKAO_KEY)')
  // Three parts mean two occurrences, one for each run: the last request carries the whole
  // conversation. The name stands in place of the value, followed by its length of 16.
  expect(heard.split(`[비밀:kakao.KAKAO_KEY] ${SECRET.length}`)).toHaveLength(3)
  // The application ends before the files are read, so what it writes on closing is searched too.
  expect(await application.end('SIGTERM')).toBe(0)
  // The files include the browser's profile, which stores some texts in UTF-16.
  const files = readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((entry) => entry.isFile())
    .map(({ parentPath, name }) => path.join(parentPath, name))
  const holdsSecret = (bytes: Buffer) =>
    bytes.includes(SECRET) || bytes.includes(Buffer.from(SECRET, 'utf16le'))
  // Shows that the list reaches the vault's own file; otherwise an empty result below would prove
  // little.
  expect(files).toContain(path.join(folder, 'data', 'vault', 'vault.bin'))
  expect(files.filter((file) => holdsSecret(readFileSync(file)))).toEqual([])
  expect(JSON.stringify([model.requests, application.output])).not.toContain(SECRET)
})

// Generation nodes that one PC lets another PC of the account run, through the stand-in cloud.
import { readdirSync, rmSync } from 'node:fs'
import path from 'node:path'
import { writeInstalledImageWorker } from '@pelmoria/engine/testing/installed-image-worker'
import { openEngine } from '@pelmoria/engine/testing/open-engine'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { KLING_KEY } from '@pelmoria/stand-ins/image-providers'
import { expect, test } from 'vitest'
import { generatingPcs } from '../../../../test/support/generating-pcs'

test('another PC makes a picture once its person agrees, and keeps it for the next time', async () => {
  const { cloud, desktop, laptop, start, question, decide, until } = await generatingPcs()
  expect(await laptop.call('image.pcs', {})).toEqual({
    pcs: [{ id: desktop.id, name: '데스크톱', online: true }],
  })
  const run = await start()
  expect(await question()).toMatchObject({
    tool: 'image:remote',
    summary:
      '다른 내 PC ‘노트북’에서 보낸 이미지 실행 · openai/gpt-image-1-mini · 예상 $0.017 · 이 PC의 키로 내요',
  })
  // The laptop learns of the open question through the cloud, so its note changes with a delay.
  await until(async () => (await run.note()) === '‘데스크톱’에서 승인을 기다려요')
  await decide('approve')
  expect(await run.ended()).toMatchObject({
    state: 'done',
    costUsd: 0.017,
    pc: '데스크톱',
    files: [expect.stringMatching(/^results/)],
  })
  // The cost is booked at both PCs: at the desktop, whose key pays, and at the laptop, which asked
  // for the picture.
  expect([await laptop.spentUsd(), await desktop.spentUsd()]).toEqual([0.017, 0.017])

  expect(desktop.providers.requests).toHaveLength(1)
  expect(laptop.providers.requests).toEqual([])
  expect(cloud.pcJobs.rows).toEqual([])
  // Joins all that went to the cloud and searches it for readable pieces of the job and of the
  // key. The records travel encrypted, so none may turn up.
  const passed = cloud.traffic.requests.map(({ bytes }) => bytes.toString()).join('\n')
  expect(passed.match(/secret cup|sk-desktop|openai/)).toBeNull()
  expect(readdirSync(path.join(desktop.dataDir, 'image-remote', 'inputs'))).toEqual([])

  // The laptop still has the result of the first run, so the same node costs nothing and is not
  // sent again.
  const again = await start()
  expect(await again.ended()).toMatchObject({ state: 'cached', costUsd: 0 })
  // Without its own copy the laptop has to ask the desktop again. The run then ends as `done`
  // instead of `cached`, but costs 0 and causes no second provider request, because the desktop
  // kept the picture.
  rmSync(path.join(laptop.dataDir, 'assistant', '.pelmoria', 'image', 'results'), { recursive: true })
  const third = await start()
  expect(await third.ended()).toMatchObject({ state: 'done', costUsd: 0 })
  expect(desktop.providers.requests).toHaveLength(1)
})

test('a job whose sender is no PC of the account is not even opened', async () => {
  const { cloud, desktop, until } = await generatingPcs()
  const box = { nonce: 'n', count: 1, parts: ['x'] }
  const id = '00000000-0000-4000-8000-000000000000'
  const { userId } = cloud.accounts.user()
  const job = { id, userId, from: 'a stranger', to: desktop.id, status: 'queued', req: box, res: box }
  // The row goes straight into the cloud's table, past `pc_job_send`. The cloud keeps this same
  // object, so the loop below can watch its status change.
  cloud.pcJobs.rows.push(job)
  await until(() => job.status === 'failed')
  // The job failed without a single part being fetched, so the sender is checked before the
  // content is read.
  expect(cloud.traffic.received('pc_job_part')).toEqual([])
})

test('a node that does not run there says why', async () => {
  const { cloud, desktop, laptop, start, decide } = await generatingPcs()
  // Runs one node on the given PC to its end and returns the error, or undefined if there is none.
  const error = async (node = {}, on = desktop.id) => (await (await start(node, on)).ended())?.error
  const { pcJobs, traffic } = cloud

  // Not awaited here, since the run ends only after the decision on the next line.
  const declined = error()
  await decide('decline')
  expect(await declined).toBe('‘데스크톱’에서 거절했어요')

  // A PC that accepts no jobs gives the sender the same message as a person who declines, but
  // nobody is asked.
  await desktop.call('image.setSettings', { remote: { accept: false } })
  expect(await error()).toBe('‘데스크톱’에서 거절했어요')
  // The limit of $1 lets the following cases go ahead without a decision.
  await desktop.call('image.setSettings', { remote: { accept: true, autoUsd: 1 } })

  expect(await error({ model: 'google/gemini-2.5-flash-image', params: { prompt: 'x' } })).toBe(
    '데스크톱: ‘데스크톱’에 google 키가 없어요',
  )
  const local = { model: 'local/sd15', params: { prompt: 'x' } }
  expect(await error(local)).toMatch(/^데스크톱: ‘데스크톱’에서는 local\/sd15을\(를\) 돌릴 수 없어요/)
  // A damaged request fails at the desktop, which cannot read the job. A damaged answer, further
  // down, fails at the laptop, which then says that it cannot open it.
  pcJobs.damaged = 'req'
  expect(await error()).toBe('‘데스크톱’에서 실패했어요')
  pcJobs.damaged = 'res'
  expect(await error()).toBe('‘데스크톱’의 답을 열 수 없어요')
  pcJobs.damaged = null

  expect(await error({}, '00000000-0000-4000-8000-000000000000')).toMatch('그 PC를 찾을 수 없어요')
  traffic.next('pc_job_send', { status: 400, body: { message: 'rate_limited' } })
  expect(await error()).toMatch('다른 PC로 보낸 일이 아직 많아요')
  traffic.next('pc_job_send', { cut: 'before' })
  expect(await error()).toMatch('‘데스크톱’으로 보내지 못했어요')
  // This has to be the last case, since the laptop can send nothing once it is signed out.
  await laptop.host.signOut()
  expect(await error()).toMatch('로그인해 주세요')
  // No failure above may leave a job behind in the cloud.
  expect(pcJobs.rows).toEqual([])
})

test('a model is downloaded for another PC only when the person agrees', async () => {
  const dataDir = tempFolder()
  writeInstalledImageWorker(dataDir)
  const { start, question, decide } = await generatingPcs(dataDir)
  const run = await start({ model: 'local/sd15', params: { prompt: 'x' } })
  // The model is free, yet a question comes up because the weights must be downloaded first. The
  // pattern leaves their size open.
  expect((await question()).summary).toMatch(/무료지만 이 PC에 모델 가중치 [\d.]+GB를 먼저 받아요$/)
  await decide('decline')
  expect((await run.ended())?.error).toMatch(
    /^데스크톱: ‘데스크톱’에 local\/sd15 가중치\([\d.]+GB\)가 아직 없고 받는 것을 허락받지 못했어요/,
  )
})

/** The desktop generates videos of up to $0.84 without asking. Their provider never finishes them. */
const filmingPcs = async () => {
  const pcs = await generatingPcs()
  const { desktop, laptop, start, until } = pcs
  const { switches, requests } = desktop.providers
  switches.clip = Buffer.from('AAAAGGZ0eXBtcDQyAAAAAG1wNDJtcDQx', 'base64')
  switches.rounds = Number.POSITIVE_INFINITY
  await desktop.call('image.setKey', { provider: 'kling', key: KLING_KEY })
  // One film at $0.84 fits under $1, but two would come to $1.68. A second film therefore raises a
  // question while the first one counts.
  await desktop.call('image.setSettings', { remote: { autoUsd: 1 } })
  const film = (prompt: string) =>
    start({ kind: 'text_to_video', model: 'kling/kling-v3', params: { prompt } })
  // A film is ordered with a POST request, so the polls for its progress are not counted.
  const countOrders = () => requests.filter(({ method }) => method === 'POST').length
  const notes = async () => (await laptop.call('zun.history', {})).messages.map(({ text }) => text)
  /** Waits until the laptop shows that the work goes on, with its cost. */
  const untilShownAsRunning = () =>
    until(async () => (await notes()).some((text) => text.includes('계속 만들고 있어요 · 최대 $0.840')))
  return { ...pcs, switches, film, countOrders, untilShownAsRunning }
}

test('a film that another PC loses sight of counts at both', async () => {
  const { switches, film, untilShownAsRunning } = await filmingPcs()
  // Far more failures than the desktop will wait for, so it gives up on a film that the provider
  // may still be making. The run reports a cost of 0, and a message to the laptop names the $0.84
  // that may still fall due.
  switches.pollStatuses = Array(10_000).fill(503)
  expect(await (await film('rain')).ended()).toMatchObject({ state: 'failed', costUsd: 0 })
  await untilShownAsRunning()
})

test('a film that its sender stops counts and is booked at the PC that has it made, also after a restart', async () => {
  const { desktop, question, until, switches, film, countOrders, untilShownAsRunning } = await filmingPcs()

  const rain = await film('rain')
  // The order must have reached the provider before the cancellation, or there would be no cost
  // left to count.
  await until(() => countOrders() === 1)
  await until(async () => (await rain.note()) === '‘데스크톱’에서 만드는 중')
  await rain.cancel()
  expect(await rain.ended()).toMatchObject({ state: 'cancelled' })
  await untilShownAsRunning()
  const snow = await film('snow')
  // The stopped film still counts with $0.84, so this one exceeds the limit and needs a decision.
  // It is cancelled before anybody agrees and is never ordered.
  expect((await question()).summary).toContain('kling/kling-v3 · 예상 $0.840')
  await snow.cancel()
  await snow.ended()

  await desktop.engine.stop()
  // From now on the provider reports the film as finished, so the restarted engine can book it.
  switches.rounds = 0
  const next = openEngine(desktop.dataDir, desktop.world)
  await next.start()
  const { key: sessionKey } = await next.call('zun.history', {})
  await until(async () => (await next.call('image.list', { sessionKey })).spend?.todayUsd === 0.84)
  // Still a single order: after the restart the engine follows up the old one instead of placing
  // it again.
  expect(countOrders()).toBe(1)
})

import { mkdir } from 'node:fs/promises'
import path from 'node:path'
import { setTimeout as sleep } from 'node:timers/promises'
import { createEngine, pcIdFor } from '@pelmoria/engine'
import { createPhone } from '../../phone'
import type { DemoPart } from '../demo-part'
import { demoCloud, signedInHost } from './cloud'

export const SECOND_PC = '가게 PC'
/** Gives the person time to compare the six digits. */
const CONSENT_AFTER_MS = 3000

const until = async (holds: () => unknown) => {
  while (!holds()) await sleep(200)
}

/** The first PC that registered, which is the account's main PC. */
const applicationPc = () => {
  const { pcs, accounts } = demoCloud()
  return pcs.find(({ user_id }) => user_id === accounts.user().userId)
}

const spacedCode = (code: string) => `${code.slice(0, 3)} ${code.slice(3)}`

/** A real engine with a real remote host, but without a window. It accepts every pairing request. */
const startSecondPc = async (home: string) => {
  const dataDir = path.join(home, 'second-pc')
  const dir = path.join(dataDir, '가게 장부')
  await mkdir(dir, { recursive: true })
  const host = await signedInHost(dataDir, SECOND_PC)
  const deps = {
    remoteHost: host,
    pcJobs: host.pcJobs,
    imageCredits: host.imageCredits,
    checks: [], // the application runs its checks on the same home folder
    zunDir: path.join(dataDir, 'assistant'),
  }
  const engine = createEngine({ dataDir, pcId: pcIdFor(dataDir), deps })
  host.setEngine(engine)
  engine.onEvent((event) => {
    if (event.type === 'remote.pairing') {
      console.log(`"${SECOND_PC}" shows ${spacedCode(event.request.code)} and allows the pairing.`)
      setTimeout(() => host.answerPairing(event.request.id, true), CONSENT_AFTER_MS)
    }
    if (event.type === 'approval.requested' && event.approval.tool === 'image:remote') {
      const { id, summary } = event.approval
      console.log(`"${SECOND_PC}" asks, and agrees: ${summary}`)
      setTimeout(() => engine.call('approval.decide', { id, decision: 'approve' }), CONSENT_AFTER_MS)
    }
  })

  const projectId = (await engine.call('project.add', { dir })).project.id
  await engine.call('project.star', { projectId, starred: true })
  await engine.call('project.urgent', { projectId, urgent: true })
  await engine.call('approval.setMode', { mode: 'ask' })
  await engine.call('image.setKeySource', { provider: 'openai', source: 'credits' })
  await engine.start()
  await host.start()
  host.setFocused(true) // so that it notices at once what other PCs send
  await host.setEnabled(true)
  return () => {
    host.stop()
    return engine.stop()
  }
}

const pairPhone = async (pcId: string) => {
  const phone = createPhone(demoCloud())
  const { code, paired } = await phone.requestPairing(pcId)
  console.log(`A phone asks to be paired. It shows ${spacedCode(code)}.`)
  const link = await phone.connect(await paired())
  const { projects } = await link.call<{ projects: { name: string }[] }>('project.list')
  console.log(`The phone is connected, and sees: ${projects.map(({ name }) => name).join(', ')}`)
}

/** Sends a pairing request each time remote access is switched on. */
const runPhone = async () => {
  for (;;) {
    await until(() => applicationPc()?.remote_enabled)
    await pairPhone(String(applicationPc()?.id)).catch((error) =>
      console.log(`The phone is not paired: ${error.message}`),
    )
    await until(() => !applicationPc()?.remote_enabled)
  }
}

/** The person's phone and second PC. */
export const devices: DemoPart = {
  hints: [
    `Choose "${SECOND_PC}" among your PCs in the sidebar, pair with it, and work there.`,
    'In the settings, under "pelmoria 계정·다른 기기", switch on "다른 기기에서 쓰기": a phone asks to be paired.',
  ],
  startPrograms({ home }) {
    let stop = async () => {}
    void runPhone()
    until(applicationPc)
      .then(async () => {
        stop = await startSecondPc(home)
      })
      .catch((error) => console.error(`"${SECOND_PC}" did not start:`, error))
    return () => stop()
  },
}

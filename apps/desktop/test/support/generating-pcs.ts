import { writeFileSync } from 'node:fs'
import path from 'node:path'
import type { Approval, FlowGraph, FlowNode } from '@pelmoria/contract'
import { safeStorageVault } from '@pelmoria/engine'
import { LeapingClock } from '@pelmoria/engine/testing/leaping-clock'
import { PIXEL } from '@pelmoria/engine/testing/pixel'
import { tempFolder } from '@pelmoria/engine/testing/temp-db'
import { testSealer } from '@pelmoria/engine/testing/test-sealer'
import type { StandInCloud } from '@pelmoria/stand-ins/cloud'
import { createImageProviders } from '@pelmoria/stand-ins/image-providers'
import { vi } from 'vitest'
import { remotePc } from './remote-pc'
import { testCloud } from './test-cloud'

const SECOND = 1000
/** How often a receiving PC checks for jobs while its change stream is closed. */
const TICK_MS = 30 * SECOND

const startPc = async (cloud: StandInCloud, pcName: string, dataDir = tempFolder()) => {
  const clock = new LeapingClock()
  const providers = createImageProviders()
  providers.switches.picture = Buffer.from(PIXEL.data, 'base64')
  const imageKeys = safeStorageVault(path.join(dataDir, 'image-keys.json'), testSealer())
  const world = { clock, imageFetch: providers.fetch, imageKeys, videoPoll: { videoPollMs: 20 } }
  const pc = remotePc(cloud, { pcName, dataDir, world })
  const id = await pc.goOnline()
  await pc.engine.start()
  const spentUsd = async () => {
    const { key: sessionKey } = await pc.call('zun.history', {})
    return (await pc.call('image.list', { sessionKey })).spend?.todayUsd
  }
  return { ...pc, id, clock, providers, world, spentUsd }
}

/** Two PCs of one account: a laptop without a key, and a desktop that has one and asks its person about every cost. */
export const generatingPcs = async (desktopData?: string) => {
  const cloud = await testCloud()
  const desktop = await startPc(cloud, '데스크톱', desktopData)
  const laptop = await startPc(cloud, '노트북')
  await desktop.call('image.setKey', { provider: 'openai', key: 'sk-desktop' })
  const { key: sessionKey } = await laptop.call('zun.history', {})
  writeFileSync(path.join(laptop.dataDir, 'assistant', 'photo.png'), Buffer.from(PIXEL.data, 'base64'))

  /** Waits until `check` returns a truthy value. Meanwhile the clocks of both PCs run fast. */
  const until = <T>(check: () => T | Promise<T>) =>
    vi.waitUntil(
      () => {
        const isQueued = cloud.pcJobs.rows.some(({ status }) => status === 'queued')
        desktop.clock.leap(isQueued ? TICK_MS : SECOND)
        laptop.clock.leap(SECOND)
        return check()
      },
      { interval: 20, timeout: 20_000 },
    )

  let graphs = 0
  /** Starts a run in which the desktop generates one node. It edits a photo, unless the test gives another model. */
  const start = async (node: Partial<FlowNode> = {}, on = desktop.id) => {
    const name = `graph-${++graphs}`
    const graph: FlowGraph = {
      nodes: [
        { id: 'photo', kind: 'input', params: { path: 'photo.png' }, where: 'local' },
        {
          ...{ id: 'cup', kind: 'generate', model: 'openai/gpt-image-1-mini', where: `pc:${on}` },
          params: { prompt: 'a secret cup', quality: 'low' },
          ...node,
        },
      ],
      edges: node.model ? [] : [{ from: 'photo', to: 'cup', port: 'image', type: 'image' }],
    }
    await laptop.call('image.saveGraph', { sessionKey, name, graph })
    const { runId } = await laptop.call('image.run', { sessionKey, name })
    const view = async () => {
      const { runs } = await laptop.call('image.list', { sessionKey })
      return runs.find(({ id }) => id === runId)
    }
    return {
      cancel: () => laptop.call('image.cancel', { sessionKey, runId }),
      note: async () => (await view())?.nodes.cup?.note,
      /** Waits for the end of the run. Returns the node. */
      ended: async () => {
        await until(async () => (await view())?.endedAt)
        return (await view())?.nodes.cup
      },
    }
  }

  /** Waits for the open question to the person at the desktop. */
  const question = async (): Promise<Approval> => {
    const open = () => {
      const decided = desktop.events.flatMap((event) =>
        event.type === 'approval.decided' ? event.approval.id : [],
      )
      return desktop.events
        .flatMap((event) => (event.type === 'approval.requested' ? event.approval : []))
        .find(({ id }) => !decided.includes(id))
    }
    return (await until(open)) as Approval
  }
  const decide = async (decision: 'approve' | 'decline') => {
    const { id } = await question()
    await desktop.call('approval.decide', { id, decision })
  }
  return { cloud, desktop, laptop, until, start, question, decide }
}

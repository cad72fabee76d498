/*
 * Starts desktop control with a test program and asks for the tool server while the tools are
 * still loading.
 */
import { startAgentDesktop } from '@pelmoria/stand-ins/agent-desktop'
import { expect, onTestFinished, test, vi } from 'vitest'
import type { DesktopPlatform } from '../platform'
import './desktop-control' // loaded early, since loading it is slow in tests
import { startDesktopControl } from './start-desktop-control'

test('an agent that starts while the tools are being read gets them', async () => {
  const program = await startAgentDesktop()
  // Set before `startDesktopControl`, which looks for the program as soon as it is called.
  vi.stubEnv('PELMORIA_AGENT_DESKTOP', program.bin)
  onTestFinished(() => void vi.unstubAllEnvs())
  const platform = { packaged: false, paths: { resources: '/' }, onBeforeQuit() {}, handle() {}, on() {} }
  const { upstream, desktop, loadTools } = startDesktopControl({
    platform: platform as unknown as DesktopPlatform,
    secretOnClipboard: () => false,
    engine: () => ({ call: vi.fn() }),
  })
  onTestFinished(() => upstream?.close().then(program.close))
  const lease = { begin: () => null, end() {} } as never

  // `loadTools` stores its pending promise before it returns, so `mcp` waits for that instead of
  // finding no controller yet.
  loadTools()
  expect(await desktop?.mcp('a', lease)).toMatchObject({ name: 'pelmoria-desktop' })
})

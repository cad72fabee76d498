/*
 * Checks which runtime a PC gets and how the output of nvidia-smi is read. The tables lay a row's
 * host over PC, so a row can name just the fields that matter to it. Expected warnings and reasons
 * are fragments of PLATFORM_COPY, so rewording those texts can break rows here.
 */
import { expect, test } from 'vitest'
import { type Host, pickTarget } from './pick-target'
import { type Gpu, parseNvidiaSmi } from './probe-gpu'

const PC: Host = { platform: 'linux', arch: 'x64', osRelease: '6.1.0', totalMemGb: 32 }
const MAC: Host = { platform: 'darwin', arch: 'arm64', osRelease: '23.0.0', totalMemGb: 24 }
/**
 * The defaults lie above both limits (7.5 and 12 GB), so a row that passes just a CUDA version
 * tests that version alone.
 */
const gpu = (cuda: string | null, computeCap: number | null = 8.9, vramGb = 24): Gpu => ({
  ...{ kind: 'nvidia', name: 'RTX', driver: '580.1' },
  ...{ vramGb, computeCap, cuda },
})

test.for<[Partial<Host>, Gpu, [device: string, backend?: string, warning?: string]]>([
  [PC, gpu('13.0'), ['cuda', 'cu130']],
  [{ platform: 'win32' }, gpu('13.1', null), ['cuda', 'cu130']],
  [PC, gpu('13.0', 6.1), ['cuda', 'cu126']],
  [PC, gpu('12.6', 8.9, 12), ['cuda', 'cu126']],
  [PC, gpu('12.6', 8.9, 11.9), ['cuda', 'cu126', 'GPU 메모리가 11.9GB예요']],
  [PC, gpu('12.4'), ['cpu', 'cpu', '(CUDA 12.4)가 오래돼서']],
  [PC, gpu(null), ['cpu', 'cpu', '(CUDA ?)가 오래돼서']],
  [PC, { kind: 'none' }, ['cpu', 'cpu', 'NVIDIA GPU를 찾지 못해']],
  [MAC, { kind: 'apple' }, ['mps']],
  [{ ...MAC, totalMemGb: 16 }, { kind: 'apple' }, ['mps', undefined, '메모리가 16GB예요']],
])('on %j with %j runs %j', ([host, found, [device, torchBackend, warning]]) => {
  const target = pickTarget({ ...PC, ...host }, found)
  expect(target).toMatchObject({
    ok: true,
    device,
    warnings: warning ? [expect.stringContaining(warning)] : [],
  })
  // A Mac target has no such key, and toMatchObject above does not compare it.
  expect('torchBackend' in target ? target.torchBackend : undefined).toBe(torchBackend)
})

test.for<[Partial<Host>, string]>([
  [{ ...MAC, arch: 'x64' }, 'Intel Mac에서는'],
  [{ ...MAC, osRelease: '22.6.0' }, 'macOS 14 이상에서만'],
  [{ platform: 'freebsd' }, '이 운영체제(freebsd)에서는'],
  [{ arch: 'arm64' }, '이 PC의 CPU(arm64)용'],
])('nothing is offered on %j', ([host, reason]) => {
  // The GPU would qualify for cu130, so the refusal comes from the host alone.
  expect(pickTarget({ ...PC, ...host }, gpu('13.0'))).toEqual({
    ok: false,
    reason: expect.stringContaining(reason),
  })
})

test('the GPU with the most memory counts', () => {
  // B wins with 24564 / 1024, rounded to 24. C has no numeric memory and D no driver column, so
  // both are dropped, although D's number is the largest.
  const query = `NVIDIA A, 8192, 580.1, 8.6\r\nNVIDIA B, 24564, 580.1, [N/A]\nNVIDIA C, [N/A], 580.1\nD, 99999\n\n`
  const banner = '| NVIDIA-SMI 580.1    Driver Version: 580.1    CUDA Version: 13.0     |'
  const best = {
    kind: 'nvidia',
    name: 'NVIDIA B',
    vramGb: 24,
    driver: '580.1',
    computeCap: null,
    cuda: '13.0',
  }
  expect(parseNvidiaSmi(query, banner)).toEqual(best)
  expect(parseNvidiaSmi('no devices were found\n', banner)).toEqual({ kind: 'none' })
})

/*
 * Checks codeModeBlock on version strings alone, and transcriptCodeMode on a temporary config
 * folder that holds small .jsonl transcripts under projects/work.
 */
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test } from 'vitest'
import { codeModeBlock, transcriptCodeMode } from './code-mode'

test('only a version known to be too old blocks code mode', () => {
  expect(codeModeBlock('2.1.329')).toBe(
    '이 PC의 Claude Code(2.1.329)는 코드 모드를 켤 수 없어요 — 2.1.330 이상이 필요해요',
  )
  // The leading digits of the beta give 2.1.330, which is enough. "nightly" has none, so it counts
  // as unknown and not as too old.
  expect(['2.1.330', '2.1.330-beta.1', '10.0.0', 'nightly', null].map(codeModeBlock)).toEqual(
    Array(5).fill(null),
  )
})

test('reads from the head of a transcript whether it ran in code mode', async () => {
  const config = await mkdtemp(join(tmpdir(), 'pelmoria-code-mode-'))
  onTestFinished(() => rm(config, { recursive: true }))
  await mkdir(join(config, 'projects', 'empty'), { recursive: true })
  await mkdir(join(config, 'projects', 'work'))
  const mark = (replMode: boolean) => `${JSON.stringify({ type: 'repl-mode', replMode })}\n`
  // In "late-mark", 65,530 letters and a line break leave 5 of the 65,536 bytes that are read. The
  // mark is cut to {"typ and is not recognised.
  const transcripts = {
    'on-mark-1': `{"type":"user"}\n${mark(true)}`,
    'off-mark1': mark(false),
    'late-mark': `${'x'.repeat(65_530)}\n${mark(true)}`,
  }
  for (const [id, lines] of Object.entries(transcripts)) {
    await writeFile(join(config, 'projects', 'work', `${id}.jsonl`), lines)
  }
  // Seen from projects/empty, the last id would lead to an existing file, yet it must count as
  // having no transcript.
  const ids = [...Object.keys(transcripts), 'no-such-1', '../work/on-mark-1']
  expect(await Promise.all(ids.map((id) => transcriptCodeMode(config, id)))).toEqual([
    true,
    false,
    false,
    null,
    null,
  ])
})

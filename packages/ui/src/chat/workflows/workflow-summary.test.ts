/*
 * Compares the whole summary line with the expected Korean text, so a change to the wording or the
 * separator fails here as well as a change to the counting.
 */
import type { WorkflowAgent, WorkflowView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { workflowSummary } from './workflow-summary'

/**
 * Fills in only part of a `WorkflowView`, hence the cast. There are three titles to slice from, so
 * `phases` can be at most 3.
 */
const workflow = (phases: number, ...agents: [phase: number | null, state: WorkflowAgent['state']][]) =>
  ({
    phases: ['조사', '쓰기', '검토'].slice(0, phases).map((title) => ({ title })),
    agents: agents.map(([phase, state]) => ({ label: '', phase, state, model: null })),
  }) as WorkflowView

// In the second row the agent without a phase is passed over, and the waiting one in phase 0 gives
// 1/3. In the third nobody is at work, so the highest phase, 2, gives 3/3.
test.each([
  ['2/3 단계 · 쓰기 · 에이전트 1/2', workflow(3, [0, 'done'], [1, 'running'])],
  ['1/3 단계 · 조사 · 에이전트 1/3', workflow(3, [null, 'running'], [0, 'waiting'], [2, 'stopped'])],
  ['3/3 단계 · 검토 · 에이전트 3/3', workflow(3, [2, 'failed'], [0, 'done'], [null, 'done'])],
  ['1/2 단계 · 조사 · 에이전트 0/1', workflow(2, [null, 'running'])],
  ['5/1 단계 ·  · 에이전트 0/1', workflow(1, [4, 'running'])],
  ['에이전트 0/1', workflow(0, [0, 'running'])],
  ['1/1 단계 · 조사', workflow(1)],
  ['', workflow(0)],
])('tells how far a workflow is: %s', (summary, view) => {
  expect(workflowSummary(view)).toBe(summary)
})

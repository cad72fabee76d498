/*
 * Supplies mods and the answers to the calls that list them, so that a page can show them in
 * different places and states. A test picks entries of `MODS` or makes its own with `modInfo`,
 * then passes the array to `modAnswers`.
 */
import type { ModInfo } from '@pelmoria/contract'
import type { Answers } from './application-page'

/**
 * The name also fills the id, folder and HTML. Overrides do not recompute these: the chip "재고" is
 * personal but keeps the id "project:재고".
 */
export const modInfo = (name: string, more: Partial<ModInfo> = {}): ModInfo => ({
  id: `project:${name}`,
  source: 'project',
  folder: name,
  name,
  description: '가게의 일을 한눈에 보여 줘요.',
  icon: 'layers',
  place: 'tab',
  data: [],
  updatedAt: 1,
  state: 'on',
  html: `<span>${name}</span> <button>새로 보기</button>`,
  ...more,
})

/** One mod for each place and state. */
export const MODS = {
  tab: modInfo('주문 현황'),
  band: modInfo('오늘 매출', { place: 'band' }),
  chip: modInfo('재고', { place: 'chip', source: 'personal' }),
  command: modInfo('하루 정리', {
    place: 'command',
    command: { name: '정리', text: '오늘 한 일을 정리해 줘' },
  }),
  offCommand: modInfo('발주', {
    place: 'command',
    state: 'off',
    command: { name: 'order', text: '발주서를 써 줘' },
  }),
  changed: modInfo('할 일', {
    state: 'ask',
    changed: true,
    data: ['git', 'project-file'],
    file: 'docs/STATUS.md',
  }),
  invalid: modInfo('clock', { state: 'invalid', description: '', reason: 'view.html이 없어요.' }),
}

/**
 * The same array answers the list and the settings, so both agree.
 */
export const modAnswers = (mods: ModInfo[]): Answers => ({
  'mods.list': () => ({ mods, allOff: false }),
  'mods.data': () => ({ data: { clock: { now: 60_000 } } }),
  'mods.settings': () => ({
    allOff: false,
    groups: [{ kind: 'project', projectId: 'shop', label: '가게', mods }],
  }),
  'skills.list': () => ({
    dir: '/home/me/.claude/skills',
    skills: [
      { name: 'compact-menu', description: '메뉴를 한 장으로 줄여요.', userInvocable: true },
      { name: 'prices', description: '', userInvocable: false },
    ],
    bundled: [{ name: 'pelmoria:mods', description: '모드를 만들어요.', userInvocable: true }],
    commands: ['compact'],
  }),
})

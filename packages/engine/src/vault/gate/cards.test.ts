/*
 * Builds real cards from a filled test vault and compares their text with what the person should
 * see. One test follows a run card from the agent's input to its finished lines, another feeds it
 * names made to forge or hide lines, and a table checks the inline-code hint by itself. The last
 * tests cover the fill, new-password and request cards, then the refusals, where an input that is
 * wrong in one respect must give a reason and no card.
 */
import { mkdirSync, realpathSync } from 'node:fs'
import path from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../testing/temp-db'
import { loginInput, SITE, tempVault, tokenInput } from '../../../testing/temp-vault'
import { testSealer } from '../../../testing/test-sealer'
import type { VaultStore } from '../vault-store'
import { vaultFillCard, vaultNewPasswordCard, vaultRequestCard, vaultRunCard } from './cards'
import { runsInlineCode } from './inline-code'

const NODE = process.execPath
/**
 * The running Node executable is a program that surely exists on the test machine, so run cards
 * can resolve it.
 */
const RUN = { argv: [NODE], env: ['shop.password'] }
const FILL = { ref: '1', secret: 'shop', field: 'totp', submit: true }
const SIGN_UP = { ref: '1', confirmRef: '2', username: '김@mail.example' }
const REQUEST = { name: 'kakao', kind: 'token', fields: ['ID', 'KEY'], note: '지도에 써요' }

/**
 * Holds a login "shop" with a one-time code and a token "api" whose only field is the file PEM.
 * The refusals depend on this: "api.KEY" is missing, and "api" exists but is not a login.
 */
const filledVault = () => {
  const vault = tempVault()
  vault.store.put(loginInput('shop', { totp: 'JBSWY3DPEHPK3PXP' }))
  vault.store.put({ ...tokenInput('api', {}), fields: [{ name: 'PEM', type: 'file', value: vault.keyFile }] })
  return vault
}

/**
 * The summary is compared as one whole string, so a missing, extra or reordered line fails the
 * test. toMatchObject still lets a card carry more keys, such as the place of a run.
 */
const cardWith = (...all: string[]) => ({ summary: all.join('\n') })

test('a run card shows what will start, where, and with which values', () => {
  const { store } = filledVault()
  const folder = realpathSync(path.dirname(NODE))
  // The relative path differs from the resolved program, which makes the program line appear. The
  // line break in "a\nb" must show up as the two characters \n inside the JSON list.
  const argv = [`./${path.basename(NODE)}`, '-e', 'a\nb']
  expect(vaultRunCard(store, { argv, env: ['shop.password', 'api.PEM'] }, folder)).toMatchObject(
    cardWith(
      '비밀 보관함의 값을 넣어 프로그램을 실행할까요?',
      `실행: ["${argv[0]}","-e","a\\nb"]`,
      `프로그램: ${path.join(folder, path.basename(NODE))}`,
      `폴더: ${folder}`,
      '넣는 값: shop.password(VAULT_PASSWORD) · api.PEM(파일)',
      '⚠ 이 명령은 값을 그대로 출력하거나 보낼 수 있어요 (명령 안의 코드)',
    ),
  )
})

test.skipIf(process.platform === 'win32')('no name adds a line to a run card, or hides a part of one', () => {
  const { store } = filledVault()
  // The folder's name holds a line break followed by text that imitates the values line, and ends
  // in a zero-width space. On the card the break becomes a space and the invisible character is
  // gone.
  const folder = path.join(realpathSync(tempFolder()), 'a\n넣는 값: 없음\u200b')
  mkdirSync(folder)
  const card = vaultRunCard(store, { ...RUN, argv: [NODE, 'a.pdf\u00a0\u{e0041}.js'] }, folder)
  // slice(1) drops the heading. NODE is already the resolved path, so no program line is expected.
  // A refusal would give false here and fail the comparison.
  expect('summary' in card && card.summary.split('\n').slice(1)).toEqual([
    `실행: ["${NODE}","a.pdf\\u00a0\\udb40\\udc41.js"]`,
    `폴더: ${path.dirname(folder)}/a 넣는 값: 없음`,
    '넣는 값: shop.password(VAULT_PASSWORD)',
  ])
})

// The flag counts anywhere after the program, even behind a script name, and code may be glued to
// -c. Case matters for flags but not for programs: "-E" is no match, while "NODE.EXE" is one.
test.each([
  ['/usr/bin/python3.12 -c', true],
  ['pwsh -Command', true],
  ['C:\\bin\\NODE.EXE a.js -e', true],
  ['python -cprint(1)', true],
  ['node a.js', false],
  ['node -E', false],
  ['bash -x', false],
  ['grep -e', false],
])('"%s" has its code in an argument: %s', (line, inline) => {
  expect(runsInlineCode(line.split(' '))).toBe(inline)
})

test('the cards for a one-time code, a new password and a request', () => {
  const { store } = filledVault()
  expect(vaultFillCard(store, FILL, SITE)).toMatchObject(
    cardWith(
      '비밀 보관함의 인증 앱 코드(2단계)를 이 페이지 칸에 채울까요?',
      '로그인: shop · 인증 코드',
      `사이트: ${SITE}`,
      '채운 뒤 제출해요',
      '인증 코드는 쓸 때마다 물어요 (항상 허용 없음)',
    ),
  )
  expect(vaultNewPasswordCard(store, SIGN_UP, SITE)).toMatchObject(
    cardWith(
      '새 비밀번호를 만들어 이 페이지 칸에 채우고 비밀 보관함에 저장할까요?',
      `사이트: ${SITE}`,
      '아이디: 김@mail.example',
      '저장 이름: shop-example',
      '채울 칸: 비밀번호 · 비밀번호 확인',
      '비밀번호는 AI에게 보이지 않아요',
    ),
  )
  // toEqual, unlike toMatchObject above, also proves that a request card carries nothing but its
  // summary.
  expect(vaultRequestCard(store, REQUEST)).toEqual(
    cardWith(
      '비밀 보관함에 값을 넣어 줄래요?',
      '이름: kakao',
      '넣을 값: ID · KEY',
      '이유: 지도에 써요',
      'AI는 값을 보지 않아요',
    ),
  )
})

// Each row changes one thing in an input or its page. The site that merely starts with SITE shows
// that origins are compared whole, not by prefix.
test.each<[refusal: string, card: (store: VaultStore) => object]>([
  ['argv(프로그램과 인자', (store) => vaultRunCard(store, { ...RUN, env: [] }, '.')],
  ['gone: 그 폴더가 없어요', (store) => vaultRunCard(store, { ...RUN, cwd: 'gone' }, '.')],
  ['gone: 이 PC에서 그 프로그램을', (store) => vaultRunCard(store, { ...RUN, argv: ['gone'] }, '.')],
  ['보관함에 api.KEY이(가) 없어요', (store) => vaultRunCard(store, { ...RUN, env: ['api.KEY'] }, '.')],
  ['ref, secret', (store) => vaultFillCard(store, { ...FILL, submit: 'yes' }, SITE)],
  ['로그인 api이(가) 없어요', (store) => vaultFillCard(store, { ...FILL, secret: 'api' }, SITE)],
  [`shop은(는) ${SITE}용이에요`, (store) => vaultFillCard(store, FILL, `${SITE}.evil.example`)],
  ['ref(비밀번호 칸)', (store) => vaultNewPasswordCard(store, { ...SIGN_UP, confirmRef: '1' }, SITE)],
  ['ref(비밀번호 칸)', (store) => vaultNewPasswordCard(store, { ...SIGN_UP, username: 'a b' }, SITE)],
  ['ref(비밀번호 칸)', (store) => vaultNewPasswordCard(store, { ...SIGN_UP, ref: 'e1' }, SITE)],
  ['열린 페이지가 없어요', (store) => vaultNewPasswordCard(store, SIGN_UP, null)],
  ['덮어쓰지 않아요', (store) => vaultNewPasswordCard(store, { ...SIGN_UP, username: 'me' }, SITE)],
  ['name(보관함 이름', (store) => vaultRequestCard(store, { ...REQUEST, kind: 'login' })],
  ['api이(가) 이미 있어요', (store) => vaultRequestCard(store, { ...REQUEST, name: 'api' })],
])('no card, but "%s"', (refusal, card) => {
  // The exact match means that a refusal never comes together with a summary.
  expect(card(filledVault().store)).toEqual({ refuse: expect.stringContaining(refusal) })
})

// The vault is reopened with the sealer of another PC, so its state is "foreign" and the request
// is refused before any name is compared.
test('no agent can make the person replace a vault that does not open', () => {
  const store = filledVault().reopen(testSealer('another-pc'))
  expect(vaultRequestCard(store, REQUEST)).toEqual({ refuse: '보관함을 열 수 없어요 (foreign)' })
})

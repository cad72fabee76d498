/*
 * Lets the agent join a local shop and order butter there through scripted browser calls. `start`
 * runs the shop and keeps its address for the steps. The scenes depend on each other: the first
 * stores a login in the vault under `LOGIN`, and the second signs in with it.
 */
import { browserCall, SHOP_LOGIN, startShop } from '../../shop'
import type { DemoPart, Scene, Step } from '../demo-part'

const LOGIN = 'baking-shop'
const USERNAME = 'bakery'

let shopUrl = ''
/**
 * Returns a function so that `shopUrl` is read when the step runs; the scenes are built before
 * `start` sets it.
 */
const open =
  (page: string): Step =>
  (context) =>
    browserCall('navigate', { url: shopUrl + page })(context)

const join: Scene = {
  sentence: '재료 가게에 가입해 줘',
  shows: 'the browser, and a new password that the agent never sees',
  steps: [
    open('/join'),
    browserCall('snapshot'),
    browserCall('type', { ref: '아이디', text: USERNAME }),
    browserCall('fill_new_password', {
      ref: '비밀번호',
      confirmRef: '비밀번호 확인',
      username: USERNAME,
      name: LOGIN,
    }),
    browserCall('click', { ref: '가입하기' }),
    browserCall('snapshot'),
    `가입하고 비밀번호를 보관함에 넣었어요. 로그아웃한 뒤 \`${SHOP_LOGIN.username}\` / \`${SHOP_LOGIN.password}\`로 직접 로그인해 볼 수도 있어요.`,
  ],
  expected: '비밀번호를 보관함에 넣었어요.',
}

/**
 * Each step before the last adds one result. At the end, `results.at(-1)` is the screenshot and
 * `results.at(-2)` the snapshot, whose text shows whether the shop took the order.
 */
const order: Scene = {
  sentence: '재료 가게에서 버터를 주문해 줘',
  shows: 'a sign-in from the vault; after the one before',
  steps: [
    open('/logout'),
    browserCall('snapshot'),
    browserCall('fill_secret', { ref: '아이디', secret: LOGIN, field: 'username' }),
    browserCall('fill_secret', { ref: '비밀번호', secret: LOGIN, field: 'password', submit: true }),
    browserCall('snapshot'),
    browserCall('type', { ref: '재료', text: '버터' }),
    browserCall('type', { ref: '수량', text: '2' }),
    (context) => [
      '가게가 물어보면 "확인"을 눌러 주세요.',
      browserCall('click', { ref: '주문하기' })(context),
    ],
    browserCall('snapshot'),
    browserCall('screenshot'),
    ({ results }) =>
      results.at(-2)?.includes('주문을 받았어요') ? '버터 2개를 주문했어요.' : '주문하지 않았어요.',
  ],
  expected: '버터 2개를 주문했어요.',
}

/** A shop on this PC that the agent uses in the embedded browser. */
export const browser: DemoPart = {
  async start() {
    const shop = await startShop()
    shopUrl = shop.url
    return shop.env
  },
  scenes: [join, order],
}

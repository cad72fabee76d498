import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises'
import { request } from 'node:http'
import { tmpdir } from 'node:os'
import path from 'node:path'
import { text } from 'node:stream/consumers'
import { afterAll, beforeAll, expect, test } from 'vitest'
import { OneTimeTexts } from './one-time-texts'
import { type PageServer, startPageServer } from './page-server'

const host = 'ui.pelmoria.localhost'
const oneTime = new OneTimeTexts()
let root: string
let server: PageServer

beforeAll(async () => {
  root = await mkdtemp(path.join(tmpdir(), 'pelmoria-pages-'))
  await mkdir(path.join(root, 'pages', 'assets'), { recursive: true })
  await writeFile(path.join(root, 'secret.txt'), 'secret')
  await mkdir(path.join(root, 'pages-other'))
  await writeFile(path.join(root, 'pages-other', 'a.js'), 'secret')
  await writeFile(path.join(root, 'pages', 'index.html'), '<p>안녕</p>')
  await writeFile(path.join(root, 'pages', 'assets', '한글 a.js'), 'go()')
  const made = new Map([['/made', { type: 'text/plain', body: '가' }]])
  server = await startPageServer({
    folder: path.join(root, 'pages'),
    hosts: new Map([[host, made]]),
    oneTime,
  })
})

afterAll(async () => {
  await server.close()
  await rm(root, { recursive: true })
})

const get = (url: string, options: object = {}) =>
  new Promise<{ status?: number; type?: string; body: string }>((resolve, reject) => {
    request(
      { port: server.port, host: '127.0.0.1', path: url, headers: { host }, ...options },
      async (answer) => {
        resolve({ status: answer.statusCode, type: answer.headers['content-type'], body: await text(answer) })
      },
    )
      .on('error', reject)
      .end()
  })

test('gives the built pages, each with its type', async () => {
  expect(await get('/index.html?x=1')).toEqual({
    status: 200,
    type: 'text/html; charset=utf-8',
    body: '<p>안녕</p>',
  })
  const script = await get('/assets/%ED%95%9C%EA%B8%80%20a.js')
  expect(script).toEqual({ status: 200, type: 'text/javascript; charset=utf-8', body: 'go()' })
  expect(await get('/made')).toEqual({ status: 200, type: 'text/plain', body: '가' })
})

test('gives a one-time text once, under our host name, and only while it is offered', async () => {
  await oneTime.offer('"비밀"', async (url) => {
    expect(await get('/once/')).toMatchObject({ status: 404 })
    expect(await get(url, { headers: { host: 'example.com' } })).toMatchObject({ status: 403, body: '' })
    expect(await get(url)).toMatchObject({ status: 200, body: '"비밀"' })
    expect(await get(url)).toMatchObject({ status: 404, body: '' })
  })
  const unused = await oneTime.offer('"비밀"', async (url) => url)
  expect(await get(unused)).toMatchObject({ status: 404, body: '' })
})

test.each([
  ['a folder', 404, '/assets', {}],
  ['a missing file', 404, '/none.html', {}],
  ['a way out of the folder', 404, '/../secret.txt', {}],
  ['an encoded way out', 404, '/..%2f..%2fsecret.txt', {}],
  ['a folder with a longer name', 404, '/..%2fpages-other/a.js', {}],
  ['a damaged address', 404, '/%E0%A4%A', {}],
  ['a zero byte', 404, '/index.html%00.js', {}],
  ['another host name', 403, '/index.html', { headers: { host: 'example.com' } }],
  ['a change', 405, '/index.html', { method: 'POST' }],
])('refuses %s', async (_what, status, url, options) => {
  const answer = await get(url, options)
  expect(answer.status).toBe(status)
  expect(answer.body).not.toContain('secret')
})

// GitHub in the application's page: importing a repository, and what a project's conversation shows about it.
import type { GithubRepoInfo, GithubStatus, ProjectView } from '@pelmoria/contract'
import { expect, test } from 'vitest'
import { ApplicationPage } from './support/application-page'
import { projectView, sessionView } from './support/records'

const app = new ApplicationPage()
const { button, called, tell } = app

const project = projectView({ github: { repo: 'team/shop', branch: null } })

const signedIn = (login: string | null): GithubStatus => ({
  installed: true,
  site: 'https://github.example',
  login,
  accounts: [],
})

test('after the sign-in, a repository of a team becomes a project with a conversation', async () => {
  let login: string | null = null
  let refuses = true
  let offline = true
  const projects: ProjectView[] = []
  const page = await app.open({
    'project.list': () => ({ projects }),
    'session.create': () => ({ session: sessionView({ key: 'fresh' }) }),
    'github.status': () => signedIn(login),
    'github.login': () => {
      if (offline) throw new Error('GitHub 로그인을 시작하지 못했어요')
      return { code: 'ABCD-1234', url: 'https://github.example/login/device' }
    },
    'github.owners': () => ({ owners: ['me', 'team'] }),
    'github.repos': ({ owner = 'me' }) => ({
      repos: ['shop', 'Website'].map((name) => ({ name: `${owner}/${name}`, private: true, updatedAt: '' })),
    }),
    'project.cloneFromGithub': () => {
      if (refuses) throw new Error('같은 이름의 폴더가 이미 있어요 — /shop')
      projects.push(project)
      return { project }
    },
  })
  await button('프로젝트 추가').click()
  await page.getByRole('menuitem', { name: 'GitHub에서 가져오기' }).click()
  const sheet = page.getByRole('dialog', { name: 'GitHub에서 가져오기' })
  const signIn = sheet.getByRole('button', { name: 'GitHub에 로그인하기' })
  await signIn.click()
  await sheet.getByRole('alert').filter({ hasText: '시작하지 못했어요' }).waitFor()
  offline = false
  await signIn.click()
  await sheet.getByText('코드 ABCD-1234를 GitHub 로그인 페이지에 넣어 주세요').waitFor()

  login = 'me'
  await tell({ type: 'github.changed' })
  await sheet.getByText('me로 연결됨').waitFor()
  await sheet.getByRole('combobox', { name: '소유자' }).selectOption('team')
  await sheet.getByRole('searchbox', { name: '레포 찾기' }).fill('WEB ')
  await expect.poll(() => sheet.getByRole('listitem').allTextContents()).toEqual(['team/Websiteprivate'])
  expect(called('github.repos')).toEqual([{}, { owner: 'team' }])

  const repo = sheet.getByRole('button', { name: /^team\/Website/ })
  await repo.click()
  await sheet.getByRole('alert').filter({ hasText: '이미 있어요 — /shop' }).waitFor()
  refuses = false
  // At this width the sidebar folds. The sheet, which was opened from it, must stay.
  await page.setViewportSize({ width: 700, height: 700 })
  await button('사이드바 펼치기').waitFor({ state: 'attached' })
  await repo.click()
  await sheet.waitFor({ state: 'detached' })
  expect(called('project.cloneFromGithub')[1]).toEqual({ repo: 'team/Website' })
  await tell({ type: 'project.changed' })
  await page.getByRole('region', { name: '가게', exact: true }).waitFor()
})

test('the conversation of a project tells what is open for it on GitHub, also what its agent has just put there', async () => {
  let info: GithubRepoInfo | null = null
  const openPrs = [{ number: 7, title: '새 메뉴', url: 'https://github.example/team/shop/pull/7' }]
  const page = await app.openConversation({
    'github.status': () => signedIn('me'),
    'github.repoInfo': () => ({ info }),
  })
  await page.getByRole('tab', { name: '정보' }).click()
  await page.getByText('GitHub 레포가 아닌 폴더예요').waitFor()
  info = { repo: 'team/shop', branch: '봄-메뉴', openPrs }
  await tell({ type: 'turn.ended', sessionKey: sessionView().key, status: 'done' })
  const links = page.getByRole('region', { name: '정보' }).getByRole('link')
  await page.getByText('열린 PR 1').waitFor()
  expect(await links.allTextContents()).toEqual(['team/shop · 봄-메뉴 · GitHub에서 열기', '#7 새 메뉴'])
  expect(await links.first().getAttribute('href')).toBe('https://github.example/team/shop')
})

import { type EngineClient, type MethodParams, NOT_REACHED, type WorkFile } from '@pelmoria/contract'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { WORK_COPY } from './texts'
import { type SaveWork, useWorkSave } from './use-work-save'

const Screen = ({ client, saves }: { client: EngineClient; saves: SaveWork[] }) => {
  saves.push(useWorkSave(client, 's1', 'sheet'))
  return null
}

/** One stored file, which another writer changes before each of the next `intrusions` saves. The next saves fail with `failures`. */
const setUp = (text: string) => {
  const first: WorkFile = { name: 'a.json', text, updatedAt: 1 }
  const disk = { file: first, intrusions: 0, failures: [] as string[], bases: [] as (number | undefined)[] }
  const store = (text: string) => {
    disk.file = { ...first, text, updatedAt: disk.file.updatedAt + 1 }
  }
  const call = async (_: string, { text, base }: MethodParams<'work.save'>) => {
    const failure = disk.failures.shift()
    if (failure) throw new Error(failure)
    disk.bases.push(base)
    if (disk.intrusions-- > 0) store(`${disk.file.text}!`)
    if (base !== disk.file.updatedAt) return { file: disk.file, conflict: true }
    store(text)
    return { file: disk.file }
  }
  const saves: SaveWork[] = []
  renderToStaticMarkup(<Screen client={{ call } as EngineClient} saves={saves} />)
  return { first, disk, save: saves[0] as SaveWork }
}

const adding = (more: string) => (text: string | null) => (text ?? '') + more

test('quick edits run in order, each on the result of the one before', async () => {
  const { first, disk, save } = setUp('a')
  await Promise.all([save('a.json', first, adding('b')), save('a.json', first, adding('c'))])
  expect([disk.file.text, disk.bases]).toEqual(['abc', [1, 2]])
})

test('a file believed new gets the edit on the text that it has, unless the edit gives up', async () => {
  const { disk, save } = setUp('a')
  expect(await save('a.json', null, (text) => (text === null ? 'new' : null))).toBe(null)
  expect(await save('a.json', null, adding('b'))).toMatchObject({ text: 'ab' })
  expect(disk.bases).toEqual([undefined, 1])
})

test('the fourth conflict fails the save, and the next one still runs', async () => {
  const { first, disk, save } = setUp('a')
  disk.intrusions = 4
  await expect(save('a.json', first, adding('b'))).rejects.toThrow(WORK_COPY.busy)
  expect(disk.bases.length).toBe(4)
  expect(await save('a.json', first, adding('c'))).toMatchObject({ text: 'a!!!!c' })
})

test('a save that found no line to another PC is tried again, but not one that may have arrived', async () => {
  const { first, disk, save } = setUp('a')
  disk.failures = [NOT_REACHED]
  expect(await save('a.json', first, adding('b'))).toMatchObject({ text: 'ab' })
  disk.failures = ['연결이 끊겼어요']
  await expect(save('a.json', first, adding('c'))).rejects.toThrow('연결이 끊겼어요')
  expect(disk.bases).toEqual([1])
})

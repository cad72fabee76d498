/*
 * Checks how `openDb` brings a file to the current schema and what it does when it cannot.
 * `oldFile` builds a file at an earlier version by running the first migrations itself; the tests
 * then fill, break or lock it before handing it to `openDb`.
 */
import path from 'node:path'
import Database from 'better-sqlite3'
import { expect, test } from 'vitest'
import { tempDb, tempFolder } from '../../testing/temp-db'
import { openDb } from './db'
import { migrations } from './migrations'

const oldFile = (version: number): { file: string; old: Database.Database } => {
  const file = path.join(tempFolder(), 'engine.db')
  const old = new Database(file)
  for (const script of migrations.slice(0, version)) old.exec(script)
  // `openDb` skips as many scripts as this number says, so it must equal the count run above.
  old.pragma(`user_version = ${version}`)
  return { file, old }
}

test('a new file has the current schema', () => {
  const db = tempDb()
  const count = (type: string) =>
    db
      .prepare("SELECT count(*) FROM sqlite_master WHERE type = ? AND name NOT LIKE 'sqlite_%'")
      .pluck()
      .get(type)
  expect(db.pragma('user_version', { simple: true })).toBe(40)
  expect(count('table')).toBe(32)
  expect(count('index')).toBe(21)
  expect(db.pragma('journal_mode', { simple: true })).toBe('wal')
})

test('an older file keeps its rows, which take the defaults of the newer columns', () => {
  const { file, old } = oldFile(12)
  // The last insert names no columns, so it fits only the seven that the table has at version 12.
  old.exec(`
    INSERT INTO sessions (key, kind, cwd) VALUES ('s', 'project', '/p');
    INSERT INTO mail_account (account_id, updated_at) VALUES ('m', 1);
    INSERT INTO image_spend VALUES (1, '2026-01-05', 's', 'r', 'n', 0.5, 'here');
  `)
  old.close()

  const db = openDb(file)
  expect(db.prepare('SELECT key, provider, code_mode, archived_at FROM sessions').get()).toEqual({
    key: 's',
    provider: 'claude',
    code_mode: 0,
    archived_at: null,
  })
  expect(db.prepare('SELECT daily_cap FROM mail_account').pluck().get()).toBe(50)
  expect(db.prepare('SELECT usd, state FROM image_spend').get()).toEqual({ usd: 0.5, state: 'booked' })
  db.close()
})

test('a failing migration is undone alone, named, and leaves the file unlocked', () => {
  const { file, old } = oldFile(15)
  // Version 15 lets migration 16 succeed first. Migration 17 then meets this table and fails,
  // which undoes only its own transaction, so the file stays at 16.
  old.exec('CREATE TABLE handoffs (mine TEXT)')
  old.close()

  expect(() => openDb(file)).toThrow('database migration 17 failed: table handoffs already exists')

  // With a timeout of 0, a lock left behind by the failed `openDb` would make the `DROP TABLE`
  // below fail at once.
  const mended = new Database(file, { timeout: 0 })
  expect(mended.pragma('user_version', { simple: true })).toBe(16)
  mended.exec('DROP TABLE handoffs')
  mended.close()
  openDb(file).close()
})

test('a file that another connection is writing is refused at once', () => {
  const { file, old } = oldFile(3)
  old.exec('BEGIN EXCLUSIVE')
  expect(() => openDb(file)).toThrow('locked')
  old.close()
})

test('closed sets and the held message of a deleted message are kept right by the database itself', () => {
  const db = tempDb()
  expect(() =>
    db.exec("INSERT INTO turns (id, session_key, status, started_at) VALUES ('t', 's', 'paused', 1)"),
  ).toThrow('CHECK')
  db.exec(`
    INSERT INTO messages (id, session_key, role, text, ts) VALUES ('m', 's', 'user', '안녕', 1);
    INSERT INTO held_messages (msg_id, session_key, text, images) VALUES ('m', 's', '안녕', '[]');
    DELETE FROM messages;
  `)
  // Nothing above deletes from `held_messages`, so the schema itself must have removed the row.
  expect(db.prepare('SELECT count(*) FROM held_messages').pluck().get()).toBe(0)
})

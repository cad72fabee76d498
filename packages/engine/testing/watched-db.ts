import type { Db } from '../src/core'

/** Wraps a database and calls back after each write, so that a test can simulate a crash at exactly that point. */
export const watchedDb = (db: Db, onStored: () => void): Db => {
  const reporting =
    <Params extends unknown[], Result>(store: (...params: Params) => Result) =>
    (...params: Params): Result => {
      const result = store(...params)
      if (!db.inTransaction) onStored()
      return result
    }
  const watched = {
    prepare: (sql: string) => {
      const statement = db.prepare(sql)
      return Object.assign(statement, { run: reporting(statement.run.bind(statement)) })
    },
    transaction: (store: () => unknown) => reporting(db.transaction(store)),
  }
  return new Proxy(db, {
    get: (target, name) => {
      const value = Reflect.get(name in watched ? watched : target, name)
      return typeof value === 'function' ? value.bind(target) : value
    },
  })
}

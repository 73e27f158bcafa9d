/**
 * What the system and its user do outside the application's windows.
 * @param {import('node:child_process').ChildProcess} host
 */
export function playSystem(host) {
  let lastId = 0
  const order = (/** @type {object} */ order) =>
    new Promise((resolve, reject) => {
      const id = ++lastId
      const handler = (/** @type {any} */ answer) => {
        if (answer.id !== id) return
        host.off('message', handler)
        if (answer.error) reject(new Error(answer.error))
        else resolve(answer.value)
      }
      host.on('message', handler)
      host.send({ id, order })
    })
  return {
    /**
     * Opens the menu in the menu bar.
     * @returns {Promise<{ kind?: string, label?: string, secondLine?: string, enabled?: boolean }[]>}
     */
    readMenu: () => order({ kind: 'read-menu' }),
    /** Clicks an item of that menu. */
    press: (/** @type {string} */ label) => order({ kind: 'press', label }),
    /** The next check for updates finds this version. */
    offerRelease: (/** @type {string} */ version) => order({ kind: 'offer-release', version }),
    /** What the user answers in every save dialog from now on; null cancels it. */
    chooseFile: (/** @type {string | null} */ path) => order({ kind: 'choose-file', path }),
  }
}

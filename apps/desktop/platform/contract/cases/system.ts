/*
 * Tests the parts of the shell that need no page: process facts, keychain, images, trays and
 * system state. The cases call the shell directly and check shapes or ranges where the value
 * depends on the machine, and exact results where the input is fixed.
 */
import assert from 'node:assert/strict'
import { type ContractCases } from '../contract-case.ts'

/**
 * Four bytes for each pixel, all at 255, so a size of 12 gives 576 bytes of opaque white.
 */
const whiteSquare = (size: number) => new Uint8Array(size * size * 4).fill(255)

export const systemCases: ContractCases = {
  async 'the process tells what it is'({ shell }) {
    const { engineVersion, platform, osVersion, userDataDirectory } = shell.process
    // Four numbers with dots between them, as in 1.2.3.4.
    assert.match(engineVersion, /^\d+(\.\d+){3}$/)
    assert.equal(platform, process.platform)
    assert.match(osVersion, /^\d+\./)
    assert.ok(userDataDirectory.length > 0)
  },

  async 'the keychain gives back what it encrypted, and refuses anything else'({ shell }) {
    const encrypted = shell.keychain.encrypt('a secret, ü')
    assert.equal(Buffer.from(encrypted).includes('a secret'), false)
    assert.equal(shell.keychain.decrypt(encrypted), 'a secret, ü')
    // Flips the lowest bit of each byte. Altered data must throw rather than decrypt to something
    // else.
    assert.throws(() => shell.keychain.decrypt(encrypted.map(byte => byte ^ 1)))
  },

  async 'a tray takes an image and a menu'({ shell }) {
    // The double-density pixels are 24 by 24, yet the image reports its size as 12 by 12.
    const image = shell.images.fromPixels({ width: 12, height: 12, at1x: whiteSquare(12), at2x: whiteSquare(24) })
    assert.deepEqual([image.width, image.height, image.isEmpty], [12, 12, false])
    // A file that is not there gives an empty image, not an error.
    assert.equal(shell.images.fromFile('/nowhere.png').isEmpty, true)
    const identity = 'f0a7f3c8-6f0e-4c8e-9d1b-3f2f8f3c2a11'
    const tray = shell.trays.create({ identity, image, tooltip: 'Contract' })
    tray.setMenu([
      { kind: 'about', label: 'About' },
      { kind: 'separator' },
      { kind: 'action', label: 'Do it', secondLine: 'now', icon: image, shortcut: 'CommandOrControl+D' },
    ])
    tray.destroy()
  },

  async 'the system answers about its user and screen'({ shell }) {
    const { width, height } = shell.system.workArea()
    assert.ok(width > 0 && height > 0)
    assert.ok(shell.system.idleSeconds() >= 0)
    assert.equal(typeof shell.system.isDark, 'boolean')
  },
}

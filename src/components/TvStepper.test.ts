// @vitest-environment happy-dom
import { mount } from '@vue/test-utils'
import { QStep, Quasar } from 'quasar'
import { expect, test } from 'vitest'
import { defineComponent, h, nextTick, onUnmounted, ref } from 'vue'
import { quasarOptions } from './quasar'
import TvStepper from './TvStepper.vue'

// Each row gives the props, the steps visited in order and the names still mounted at the end.
// `nowhere` matches no step, so nothing new is mounted there. The entry `p22` shows that names are
// compared whole: p2 is not kept by it.
test.each([
  [{ vertical: true }, 'p1 p2 p3 p2', 'p2 p3'],
  [{ vertical: true }, 'p1 p2 nowhere p2', 'p1 p2'],
  [{ vertical: true, keepAliveInclude: 'p1,p22' }, 'p1 p2 p3', 'p3'],
  [{ vertical: true, keepAliveInclude: 'p1,p22' }, 'p1 p2', 'p1 p2'],
  [{ vertical: false }, 'p1 p2 p3 p2', 'p2 p3'],
])('with %o and at most two kept, the steps %s leave %s alive', async (settings, road, expected) => {
  // A body that is kept alive is only deactivated, so `onUnmounted` does not run and its name
  // stays in the set.
  const alive = new Set<string>()
  const Body = defineComponent({
    props: { name: { type: String, required: true } },
    setup({ name }) {
      alive.add(name)
      onUnmounted(() => alive.delete(name))
      return () => name
    },
  })
  const [first, ...others] = road.split(' ')
  const step = ref(first)
  const steps = () => ['p1', 'p2', 'p3'].map(name => h(QStep, { name, title: name }, () => h(Body, { name })))
  mount(() => h(TvStepper, { modelValue: step.value, keepAlive: true, keepAliveMax: 2, ...settings }, steps), {
    global: { plugins: [[Quasar, quasarOptions]] },
  })
  // Without a wait after each change Vue would draw only the last step, and the ones between would
  // never be mounted.
  for (const name of others) {
    step.value = name
    await nextTick()
  }
  expect([...alive].sort().join(' ')).toBe(expected)
})

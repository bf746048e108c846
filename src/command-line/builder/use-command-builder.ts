/*
 * Keeps the selection, the open branches, the parameter values and the preview text of the command
 * builder. Control enters by selectNode or updateCommand; for a command both end in setValues,
 * which stores the values and has buildPreview write the text anew. The computed values follow the
 * selected node, so that node has to be set before anything reads them.
 */
import { computed, ref, shallowRef } from 'vue'
import type { CommandType, FamilyId } from '@/commands/types'
import { findProtocolFunction, type Protocol } from '@/engine/protocol/protocol'
import { commandReferences } from '../reference/command-references'
import { buildCommandTree, isOpen, type CommandNode } from './command-tree'
import { chooseStartValue, readEditorValue, type EditorValue } from './parameter-values'

export interface BuilderInstrument {
  readonly type: FamilyId
  readonly protocol: Protocol
}

export const invalidCommand = 'INVALID COMMAND PARAMETERS'

/**
 * A command whose type is in neither list is built without an argument.
 */
const setTypes: readonly CommandType[] = ['SETSPECIFIED', 'LIST', 'STREAM']
const queryTypes: readonly CommandType[] = ['GETSPECIFIED', 'GETSPECIFIEDLIMIT']

/**
 * The state of one opening of the builder. The instrument's own protocol writes the text, so it is what the application
 * itself would send.
 */
export function useCommandBuilder(instrument: BuilderInstrument, restrictAccess: boolean, useNMEA: boolean) {
  const reference = commandReferences[instrument.type]
  const commandList = reference && buildCommandTree(reference, restrictAccess)

  // At most two ids, the section and then its entry, since one branch is open at a time.
  const expandedNodes = ref<string[]>([])
  const selectedNode = shallowRef<CommandNode>()
  /** By the parameters' `apiName`. One without a value has no key. */
  const parameterValues = shallowRef<Record<string, EditorValue>>({})
  const commandString = ref('')

  const selectedDef = computed(() => selectedNode.value?.entry)
  const selectedSubCommand = computed(() => selectedNode.value?.command)
  const parameters = computed(() => Object.values(selectedDef.value?.parametersDef ?? {}))
  const isOfType = (types: readonly CommandType[]) => types.some(type => type === selectedSubCommand.value?.commandType)
  // Also true while no command is selected.
  const isSetCommand = computed(() => !selectedSubCommand.value || isOfType(setTypes))
  const hasParameters = computed(() => isSetCommand.value || isOfType(queryTypes))
  // Parameters that aren't open to everybody get no footnote, even when access is unrestricted and
  // they are offered.
  const footnotes = computed(() =>
    parameters.value
      .filter(parameter => isOpen(parameter) && parameter.description.length > 1)
      .map(({ description }) => `* ${description.join(' ')}`),
  )

  // The node is stored first because isOfType and parameters below depend on it. The text is
  // cleared for each node, and only a command fills it again.
  function selectNode(node: CommandNode): void {
    selectedNode.value = node
    commandString.value = ''
    const [first, second] = expandedNodes.value
    if (!node.entry) {
      expandedNodes.value = first === node.id ? [] : [node.id]
    } else if (!node.command) {
      expandedNodes.value = second === node.id ? [node.entry.sectionType] : [node.entry.sectionType, node.id]
    } else {
      const isQuery = isOfType(queryTypes)
      // A query starts with each offered parameter asked for, as in ID,STR,SN; other commands
      // start with the parameters' start values, of which undefined ones are dropped.
      setValues(Object.fromEntries(parameters.value.map(each => [each.apiName, isQuery || chooseStartValue(each)])))
    }
  }

  function updateCommand(apiName: string, value: EditorValue): void {
    const parameter = parameters.value.find(candidate => candidate.apiName === apiName)
    if (!parameter) throw new Error('Invalid parameter name in setParameter')
    // In a query a value only says whether the parameter is asked for, whatever its type. Null
    // goes to readEditorValue, which makes it undefined and so removes the key.
    const kept = isOfType(queryTypes) && value != null ? Boolean(value) : readEditorValue(parameter, value)
    setValues({ ...parameterValues.value, [apiName]: kept })
  }

  function setValues(values: Record<string, EditorValue>): void {
    // Only undefined is removed. False, 0 and an empty text are values and reach the protocol.
    parameterValues.value = Object.fromEntries(Object.entries(values).filter(([, value]) => value !== undefined))
    commandString.value = buildPreview()
  }

  function buildPreview(): string {
    if (!selectedSubCommand.value) return ''
    const { protocol } = instrument
    // Set in both cases: the end of a stream leaves the wrapping off.
    protocol.setNmea(useNMEA)
    try {
      // An unknown command and a value that the protocol refuses end in the same catch, so a
      // caller gets a text in either case.
      const build = findProtocolFunction(protocol, selectedSubCommand.value.apiName)
      if (!build) throw new Error('Command not found')
      const values = parameterValues.value
      // By the dictionary's count: the entry may offer fewer.
      const argument = build.parameterCount > 1 ? values : Object.values(values)[0]
      const text = build(hasParameters.value ? argument : undefined).commandString
      return typeof text === 'string' ? text : new TextDecoder().decode(text)
    } catch (failure) {
      console.warn('The command can not be built:', failure)
      return invalidCommand
    } finally {
      // The protocol is shared with the application, so wrapping is switched on again whether the
      // build succeeded or threw.
      protocol.setNmea(true)
    }
  }

  return {
    /** Undefined for a family without a reference. */
    commandList,
    expandedNodes,
    selectedNode,
    selectNode,
    selectedDef,
    selectedSubCommand,
    parameterValues,
    updateCommand,
    commandString,
    footnotes,
    hasParameters,
    isSetCommand,
  }
}

import { defineMessages } from '../messages'

export const waitingMessages = defineMessages({
  lookingForData: { en: 'Looking for data', de: 'Suche nach Daten', fr: 'Recherche de données', es: 'Buscando datos', pt: 'Procurando dados', ja: 'データを待っています', zh: '正在查找数据' },
  stoppingInstrument: {
    en: 'Stopping instrument',
    de: 'Das Gerät wird gestoppt',
    fr: 'Arrêt de l’instrument',
    es: 'Deteniendo el instrumento',
    pt: 'Parando o instrumento',
    ja: '機器を停止しています',
    zh: '正在停止仪器',
  },
})

import { defineMessages } from '../messages'

/** The questions before a link ends in the middle of work on the instrument. */
export const unfinishedWorkMessages = defineMessages({
  goOn: {
    en: 'Continue anyway',
    de: 'Trotzdem fortfahren',
    fr: 'Continuer quand même',
    es: 'Continuar de todos modos',
    pt: 'Continuar mesmo assim',
    ja: 'それでも続行',
    zh: '仍然继续',
  },
  'upgrade.title': {
    en: 'The firmware upgrade is not finished',
    de: 'Das Firmware-Upgrade ist nicht abgeschlossen',
    fr: 'La mise à niveau du micrologiciel n’est pas terminée',
    es: 'La actualización del firmware no ha terminado',
    pt: 'A atualização do firmware não terminou',
    ja: 'ファームウェアの更新が完了していません',
    zh: '固件升级尚未完成',
  },
  'upgrade.message': {
    en: 'Closing now breaks it off. The instrument may not work until it is upgraded again.',
    de: 'Wenn Sie jetzt schließen, wird es abgebrochen. Das Gerät funktioniert dann möglicherweise erst nach einem erneuten Upgrade.',
    fr: 'Fermer maintenant l’interrompt. L’instrument risque de ne plus fonctionner avant une nouvelle mise à niveau.',
    es: 'Si cierra ahora, se interrumpirá. Es posible que el instrumento no funcione hasta que se actualice de nuevo.',
    pt: 'Fechar agora a interrompe. O instrumento pode não funcionar até ser atualizado novamente.',
    ja: '今閉じると更新は中断されます。もう一度更新するまで機器が動作しない可能性があります。',
    zh: '现在关闭会中断升级。在重新升级之前，仪器可能无法工作。',
  },
  'calibration.title': {
    en: 'The compass calibration could not be ended',
    de: 'Die Kompasskalibrierung konnte nicht beendet werden',
    fr: 'L’étalonnage du compas n’a pas pu être arrêté',
    es: 'No se pudo finalizar la calibración de la brújula',
    pt: 'Não foi possível encerrar a calibração da bússola',
    ja: 'コンパス校正を終了できませんでした',
    zh: '无法结束罗盘校准',
  },
  'calibration.message': {
    en: 'The compass offsets may still be zero. Switch the instrument off and on before you deploy it.',
    de: 'Die Kompassoffsets sind möglicherweise noch null. Schalten Sie das Gerät vor dem Einsatz aus und wieder ein.',
    fr: 'Les décalages du compas sont peut-être encore à zéro. Éteignez puis rallumez l’instrument avant de le déployer.',
    es: 'Es posible que los desfases de la brújula sigan en cero. Apague y encienda el instrumento antes de desplegarlo.',
    pt: 'Os offsets da bússola podem ainda estar zerados. Desligue e ligue o instrumento antes de instalá-lo.',
    ja: 'コンパスのオフセットがゼロのままの可能性があります。設置する前に機器の電源を入れ直してください。',
    zh: '罗盘偏移可能仍为零。布放前请将仪器断电后重新上电。',
  },
})

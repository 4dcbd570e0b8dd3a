/** What a definition offers is asked here, never of its class. */
export {
  hasCalculationDefinitionSignalsAccess,
  hasCalculationInputs,
  hasCalculationParameters,
  hasCalculationScript,
  hasCommonCalcGraphEditOperations,
  isCalculationDefinition,
  isCalculationDefinitionCloneable,
  isCalculationGraphDefinition,
  isEditableCalculationGraphDefinition,
  kNoCalculation,
  requireCalcDefnCloneable,
  requireDefinitionWithEditableGraph,
} from './calculation-definition-interfaces';

import { CHANNEL_LIMITS } from "../../../../contract/communities/channel-limits";
import { describeWith, ReadableError } from "../../../application/readable-error";
import { useEngine } from "../../../application/state/engine-context";
import { useAction } from "../../../application/ui/data/action";
import { FormDialog } from "../../../application/ui/dialogs/form-dialog";
import { NameField } from "../../../application/ui/forms/name-field";
import { useSameRequest } from "../../../application/ui/forms/same-request";
import { DraftQuestion } from "../../../application/ui/settings/draft-question";
import { useTextDraft } from "../../../application/ui/settings/text-draft";
import { channelLists } from "../../../community/channels/channel-lists";
import { createCategory, deleteCategory, renameCategory } from "../../../community/channels/channels-api";

const describeSaving = describeWith("Couldn't save the category.");
const describeDeleting = describeWith("Couldn't delete the category.");

interface Category {
  id: string;
  name: string;
}

interface CategoryDialogProps {
  orgId: string;
  /** Without one, a new category is made. */
  category?: Category;
  onClose: () => void;
}

export function CategoryDialog({ orgId, category, onClose }: CategoryDialogProps) {
  const engine = useEngine();
  const once = useSameRequest();
  const stored = category?.name ?? "";
  const draft = useTextDraft({
    stored,
    load: async () => {
      if (!category) return stored;
      await channelLists(engine).reload(orgId);
      const { categories = [] } = engine.state.get().communities[orgId] ?? {};
      return categories.find(({ id }) => id === category.id)?.name ?? stored;
    },
    save: async (name) => {
      if (!name.trim()) throw new ReadableError("Give the category a name.");
      if (category) await renameCategory(engine, orgId, category.id, name);
      else await once({ name }, (requestId) => createCategory(engine, orgId, name, requestId));
      onClose();
    },
    describe: describeSaving,
  });
  return (
    <FormDialog
      title={category ? "Rename category" : "Create category"}
      submit={{
        label: category ? "Save" : "Create category",
        busyLabel: "Saving…",
        disabled: draft.theirs.text !== undefined,
      }}
      action={draft}
      question={<DraftQuestion draft={draft} names={{ text: "Category name" }} />}
      onSubmit={draft.save}
      onClose={onClose}
    >
      <NameField
        label="Category name"
        hint="Channels you put in it can follow its permissions, so you can open or close a whole group at once."
        placeholder="e.g. Projects"
        maxLength={CHANNEL_LIMITS.name}
        value={draft.value.text}
        onValue={(text) => draft.change({ text })}
        dir="auto"
        first
      />
    </FormDialog>
  );
}

interface DeleteCategoryDialogProps {
  orgId: string;
  category: Category;
  onClose: () => void;
}

export function DeleteCategoryDialog({ orgId, category, onClose }: DeleteCategoryDialogProps) {
  const engine = useEngine();
  const action = useAction(describeDeleting);
  const remove = () =>
    void action.run(async () => {
      await deleteCategory(engine, orgId, category.id);
      onClose();
    });
  return (
    <FormDialog
      title={`Delete ${category.name}?`}
      submit={{ label: "Delete category", busyLabel: "Deleting…", danger: true }}
      action={action}
      onSubmit={remove}
      onClose={onClose}
    >
      <p>
        Its channels aren't deleted: they move out of the category. Out of a closed one they stay closed until
        you change their permissions.
      </p>
    </FormDialog>
  );
}

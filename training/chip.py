"""The model that reads the quantity of a legend's colour chip all at once, where its digits are too small to be cut apart."""
import numpy as np
import torch
from torch import nn
from torch.nn import functional

from cell import layer
from trainer import Examples, save_onnx

SIDE = 64
# Each place of a number has a class for "no digit here", but the last one.
PLACES = (11, 11, 10)
NONE = 10


class ChipNet(nn.Module):
    """Its input holds the pixels one by one, although its shape says that it holds three planes."""

    def __init__(self):
        super().__init__()
        self.look = nn.Sequential(*layer(3, 16), *layer(16, 32, (2, 1)), *layer(32, 48, 2), *layer(48, 48), *layer(48, 64, 2))
        self.read = nn.Sequential(nn.Flatten(), nn.Dropout(0.1), nn.Linear(64 * 4 * 16, 128), nn.ReLU(), nn.Linear(128, sum(PLACES)))

    def forward(self, img):
        pixels = img.reshape(-1, SIDE, SIDE, 3).permute(0, 3, 1, 2)
        # Chips are far wider than high: above and below there is only their colour.
        return self.read(self.look(pixels[:, :, 16:48])).split(PLACES, 1)


class Chip:
    """Reads the quantity behind a code where digits are too small to be cut apart."""
    file = 'cellcnn_chipqty64.onnx'
    net = ChipNet
    exporter = 'whole-chips'
    judged = 5000
    pictures = True
    batch = 64

    def examples(self, seed):
        return Examples(self.exporter, seed, keep=30000, fresh=12)

    def unpack(self, records):
        chips = torch.from_numpy(records[:, 3:].reshape(-1, 3, SIDE, SIDE)).float().div_(255)
        return chips, torch.from_numpy(records[:, :3].astype(np.int64)).unbind(1)

    def loss(self, net, examples, random):
        chips, places = self.unpack(np.stack(examples.draw(random, self.batch)))
        # A number of four digits can't be said.
        long = places[2] == NONE
        total = 0
        for scores, place in zip(net(chips), places):
            unsure = -functional.log_softmax(scores, 1).mean(1)
            read = functional.cross_entropy(scores, place.masked_fill(long, 0), reduction='none')
            total = total + torch.where(long, unsure, read).mean()
        return total

    def figures(self, net, records):
        chips, places = self.unpack(np.stack(records))
        answers = zip(*[[scores.argmax(1) for scores in net(some)] for some in chips.split(500)])
        right = torch.stack([torch.cat(answer) == place for answer, place in zip(answers, places)]).all(0)
        short = places[2] != NONE
        return {'quantities read right': round(100 * right[short].float().mean().item(), 2)}

    def save(self, net, path):
        names = ['q0', 'q1', 'q2']
        save_onnx(net, torch.zeros(2, 3, SIDE, SIDE), path, input_names=['img'], output_names=names,
                  dynamic_axes={name: {0: 'chips'} for name in ['img', *names]})
